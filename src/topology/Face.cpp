#include "topology/Face.h"

Face::~Face() = default;
