// Union, difference and intersection of two bodies.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "booleans/solid/BooleanOptions.h"
#include "booleans/solid/BooleanType.h"

class AbsorbedTags;
class Geometry;

// Replaces the first operand by the result. An inverted operand stands for the space outside of it.
//
// The normals of both point outwards, but those of an inverted operand into it. That isn't checked, and a body whose normals
// point the other way spoils the result.
//
// absorbedTags: for each face that took others in, their tags. ERR_FAILURE: the first operand is as it was. ERR_TOPOLOGY: it
// can't be used any more.
Err booleanSolidsCopySecondOperand(Geometry* pGeom0, Geometry const* pGeom1, BooleanType opType,
                                   BooleanOptionsCopy const& options, bool bGeom0Inverted, bool bGeom1Inverted,
                                   crs::Map<int, AbsorbedTags>* pAbsorbedTags = nullptr, bool* pGeom0Changed = nullptr,
                                   bool* pResultInverted = nullptr);

// The same, but the faces and edges of the second operand are moved into the first and keep their tags. So build it with the
// first one's generator. With another, tags may occur twice, and that generator no longer leads to the body's faces. The second
// operand is empty from then on, whatever the outcome.
Err booleanSolidsAbsorbSecondOperand(Geometry* pGeom0, Geometry* pGeom1, BooleanType opType,
                                     BooleanOptionsAbsorb const& options, bool bGeom0Inverted, bool bGeom1Inverted,
                                     crs::Map<int, AbsorbedTags>* pAbsorbedTags = nullptr,
                                     bool* pGeom0Changed = nullptr, bool* pResultInverted = nullptr);
