/** What of a project others get, whichever way it leaves this account. Its own devices and its backup files have all of it. */
import { usedParameters } from "./bindings.ts";
import type { Body, CadBody, ModelComment, ProjectDocument } from "./types.ts";

/** What is hidden, or only there for reference, is neither printed nor shown to others. */
export const isPrinted = ({ hidden, reference }: Body): boolean => !hidden && !reference;

/** A model for everybody: its parts, and the parameters that these are made by. */
export function publicModel({ bodies, parameters = [] }: ProjectDocument): ProjectDocument {
  const parts = bodies.filter(isPrinted);
  const used = new Set(parts.flatMap((part) => usedParameters((part as CadBody).bindings)));
  return { bodies: parts, photoDraft: null, parameters: parameters.filter(({ name }) => used.has(name)) };
}

/** For who has a link: what the editor shows. The photo that parts were traced from, and the notes on it, are working papers. */
export const sharedProject = ({ comments = [], ...document }: ProjectDocument): ProjectDocument => ({
  ...document,
  photoDraft: null,
  // The ones from before comments were signed are not the reader's either.
  comments: comments.map((comment) => ({ by: "", ...comment })),
});

/** Accounts are called by their login name, often an e-mail address. No file or link holds it, nor is it read from an earlier one. */
export const unsigned = ({ author, ...comment }: ModelComment): ModelComment => comment;
