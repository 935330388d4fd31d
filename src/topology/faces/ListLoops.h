// The loops of a face in a list, for walks under which its chain of loops changes.
#pragma once

#include "topology/faces/Face.h"

inline Arr<EdgeLoop*> listLoops(Face* face) {
  Arr<EdgeLoop*> loops;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loops.append(loop);
  return loops;
}
