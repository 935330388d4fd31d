/*
 * Describes the three coordinates of XYZ in a field table.
 */
#include "basalt/geometry/XYZ.h"

#include "basalt/Objects.h"

A_VALUE_CLASS(XYZ, ADDTable{8, 0, {A_FIELD(XYZ, x), A_FIELD(XYZ, y), A_FIELD(XYZ, z)}})
