#include "topology/faces/Face.h"

Face::~Face() = default;
