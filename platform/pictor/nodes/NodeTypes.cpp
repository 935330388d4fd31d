#include "pictor/nodes/NodeTypes.h"
