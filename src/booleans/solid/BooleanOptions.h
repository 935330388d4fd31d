// What a Boolean of two bodies does beyond the bare operation.
#pragma once

struct BooleanOptionsBase {
  bool m_mergeCoincidentFaces = true;         // faces of the result that lie on one surface and touch become one
  bool m_handleNonManifoldConditions = true;  // edges that coincide, wholly or in part
  bool m_mergeNonPlanarFaces = false;         // merges curved faces too
  bool m_keepSecondOperandAttributes = true;  // else its faces lose their display attributes
};

struct BooleanOptionsAbsorb : BooleanOptionsBase {};

struct BooleanOptionsCopy : BooleanOptionsBase {
  // Faces of the second operand that can't meet the first aren't copied. A union needs them all, and warns each time unless
  // this is false.
  bool m_copyNearbyFacesOnly = true;
  // Parts of the history keys of what is copied from the second operand.
  int m_faceKey0 = 5;
  int m_copyHistoryIndex = -1;
};
