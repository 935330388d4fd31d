// The clean-up after an extrusion between faces that failed.
#pragma once

#include "basalt/containers/Arr.h"

class EdgeLoop;

// Takes the loops out of the list, if there is one, out of their rings and out of their faces, and deletes them.
void removeBadLoops(Arr<EdgeLoop*>& loops, Arr<EdgeLoop*>* outList);
