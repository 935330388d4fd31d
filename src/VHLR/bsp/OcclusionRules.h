// Whether a face may hide a line, a point or a fragment, before depths are compared: by the layers in which they are
// drawn, their elements and styles, and the host's word.
#pragma once

#include <cstdint>

#include "VHLR/bsp/DrawnAttributes.h"

class GBspTreeObjVhlr;
class GLineVhlr;
class GPointVhlr;
class GPolygonVhlr;

// Things whose sift flags agree in these bits lie in one layer.
constexpr uint32_t LAYER_MASK = 0x200C13E;

enum Occlusion : int {
  OCCLUSION_BY_DEPTH = 101,
  OCCLUSION_IN_FRONT = 102,  // hides whatever its outline covers
  OCCLUSION_NONE = 103
};

// What the rules for layers read of the thing that may be hidden, and of the face that may hide it.
struct OccludedItem {
  GElementAttrVhlr const& m_elementAttr;
  int m_entityNumber;
  bool m_isMarked;
  int m_style;  // -1: none
};
struct OccludingFace {
  GElementAttrVhlr const& m_elementAttr;
  int m_entityNumber;
  bool m_isMarked;
  bool m_hasFaceStyle;
};

int classifyElementAttrs(OccludedItem const& item, OccludingFace const& face);
// Of a line or a point.
int classifyLineAttr(GLineAttrVhlr const& line, GPolymeshAttrVhlr const& face);
int classifyPolygonAttr(GPolymeshAttrVhlr const& fragment, GPolymeshAttrVhlr const& face);

// The same, decided by depth where the depths of the two are apart. The lowest and the highest depth are the item's.
int classifyLineDepth(GLineVhlr const& line, GBspTreeObjVhlr const& face, double minZ, double maxZ, bool sameElement);
int classifyPointDepth(GPointVhlr const& point, GBspTreeObjVhlr const& face, double minZ, double maxZ);
int classifyPolygonDepth(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, double minZ, double maxZ);

// Whether a face hides a line that runs along one of its edges, where both are drawn at the same place. The line takes a
// note of the face's colour on that side.
bool resolveCoincidentEdge(GLineVhlr* line, GBspTreeObjVhlr const& face, int side);
