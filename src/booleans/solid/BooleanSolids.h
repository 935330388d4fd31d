// Union, difference and intersection of two bodies.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class AbsorbedTags;
class Geometry;

enum BooleanType : int { BtUnion = 0, BtDifference = 1, BtIntersect = 2 };

struct BooleanOptionsBase {
  bool m_mergeCoincidentFaces = true;         // faces of the result that lie on one surface and touch become one
  bool m_handleNonManifoldConditions = true;  // edges that coincide, wholly or in part
  bool m_mergeNonPlanarFaces = false;         // merges curved faces too
  bool m_keepSecondOperandAttributes = true;  // else its faces lose their display attributes
};

struct BooleanOptionsCopy : BooleanOptionsBase {
  bool m_copyNearbyFacesOnly = true;  // faces of the second operand that can't meet the first aren't copied
  // Parts of the history keys of what is copied from the second operand.
  int m_faceKey0 = 5;
  int m_copyHistoryIndex = -1;
};

// Replaces the first operand by the result. An inverted operand stands for the space outside of it.
//
// absorbedTags: for each face that took others in, their tags. ERR_FAILURE: the first operand is as it was, but for edges
// that were split. ERR_TOPOLOGY: it can't be used any more.
Err booleanSolidsCopySecondOperand(Geometry* pGeom0, Geometry const* pGeom1, BooleanType opType,
                                   BooleanOptionsCopy const& options, bool bGeom0Inverted, bool bGeom1Inverted,
                                   crs::Map<int, AbsorbedTags>* pAbsorbedTags = nullptr, bool* pGeom0Changed = nullptr,
                                   bool* pResultInverted = nullptr);
