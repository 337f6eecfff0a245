/** Work that only a room of the page holds so far. Each room tells it here, so that nobody leaves the page without knowing. */
interface Room {
  /** Whether something would be lost that took somebody minutes. */
  isUnfinished(): boolean;
  /** Puts it on the device, from where the room offers it again. */
  keep?(): Promise<unknown>;
}

const rooms: Room[] = [];

export const holdsUnfinished = (room: Room): void => void rooms.push(room);

export const isUnfinished = (): boolean => rooms.some((room) => room.isUnfinished());

/** For when nobody can be asked: the page is hidden, or loads itself anew. */
export const keepUnfinished = async (): Promise<void> => {
  await Promise.allSettled(rooms.map((room) => room.keep?.()));
};
