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
  // Parts of the history keys of what is copied from the second operand. Besides, a key holds only the tag there, and bodies
  // from different generators have the same tags. So make the second operand under the first one's generator, in a
  // GeometryOwner of its own, or give each call another index: else faces of the result silently share tags.
  int m_faceKey0 = 5;
  int m_copyHistoryIndex = -1;
};
