/** Draws on demand: a frame is planned when something changed, and the next one only while a camera still glides. */
interface FrameLoop {
  redraw(): void;
  isVisible(): boolean;
  setVisible(visible: boolean): void;
}

/** `draw` is told whether anything but a camera changed, and returns whether a camera still moves. */
export function createFrameLoop(draw: (changed: boolean) => boolean): FrameLoop {
  let visible = false;
  let changed = true;
  let planned = false;
  let drawing = false;

  function plan() {
    // What a frame itself changes, it also draws.
    if (planned || drawing || !visible) return;
    planned = true;
    requestAnimationFrame(() => {
      planned = false;
      if (!visible) return;
      let moving = false;
      drawing = true;
      try {
        moving = draw(changed);
      } finally {
        drawing = changed = false;
      }
      if (moving) plan();
    });
  }
  return {
    redraw() {
      changed = true;
      plan();
    },
    isVisible: () => visible,
    setVisible(next) {
      visible = next;
      if (changed) plan();
    },
  };
}
