// What every graphics node carries: tag, flag word, style and cached box.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Text.h"
#include "pictor/nodes/NodeTypes.h"

// Bits of the node flag word. Faces have a second flag word of their own; the two are never mixed.
enum : uint32_t {
  GF_SHOWN = 0x4,
  GF_KEEP_BOUNDARY_POINTS = 0x8,  // faces: hand over every boundary point; not hidden by others
  GF_VISIBLE_TYPE = 0x1e0,        // four bits, a VisibleType
  GF_VISIBLE_TYPE_SHIFT = 5,
  GF_CARRIED_9 = 0x200,  // the three carried bits mean something to the host alone: set, copied, never asked
  GF_CARRIED_10 = 0x400,
  GF_ACTIVE = 0x80000,  // faces; clear: counts as absent. Edges answer by GEdge::isActive instead
  GF_TWO_SIDED = 0x200000,
  GF_CUT_MARK = 0x2000000,
  GF_TWO_SIDED_IN_GRAPHICS = 0x4000000,
  GF_CARRIED_27 = 0x8000000,
};

struct GInfo {
  int32_t m_tag = -1;  // persistent, -1 none
  uint32_t m_flags = GF_ACTIVE | GF_SHOWN;
  ElementId m_gStyleId;
  Owner<Outline> m_box;  // cache: neither stored nor copied

  GInfo();
  GInfo(GInfo const& o);
  GInfo& operator=(GInfo const& o);
  // Takes over everything, the tag and the active bit too; the own cached box is dropped.
  void assign(GInfo const& o);
  void clearBBoxInControlId();
  // The cached box of the node; false when there is none.
  static bool getBoundingBox(GNode const& node, Outline* out);
  static ARuntimeClass const* s_GetARunTimeClass();
};
