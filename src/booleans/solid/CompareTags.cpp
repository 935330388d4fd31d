#include "booleans/solid/CompareTags.h"

#include "pictor/nodes/GNode.h"

int compareTags(GNode const* a, GNode const* b) {
  return a->getTag() < b->getTag() ? -1 : a->getTag() > b->getTag() ? 1 : 0;
}
