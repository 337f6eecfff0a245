/** What the films say, as captions that every player can show and switch off, in both languages of the app. */
import type { Language } from "../../core/platform/i18n.ts";
import captions from "./captions.json";

export type Film = keyof typeof captions;

/** Returns the function that puts the captions of a film to the video; those of one language are shown. */
export function setupCaptions(video: HTMLVideoElement): (film: Film, language: Language) => void {
  const tracks = {
    cs: video.addTextTrack("captions", "", "cs"),
    en: video.addTextTrack("captions", "", "en"),
  };
  return (film, language) => {
    for (const [spoken, track] of Object.entries(tracks) as [Language, TextTrack][]) {
      // A track that is switched off doesn't tell its cues.
      track.mode = "hidden";
      for (const cue of [...(track.cues ?? [])]) track.removeCue(cue);
      const lines = captions[film];
      for (const [index, { from, [spoken]: text }] of lines.entries()) {
        track.addCue(new VTTCue(from, lines[index + 1]?.from ?? Number.MAX_SAFE_INTEGER, text));
      }
      track.mode = spoken === language ? "showing" : "disabled";
    }
  };
}
