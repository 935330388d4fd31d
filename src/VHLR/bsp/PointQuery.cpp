// Whether a point is hidden. A face counts only where it lies in front as a whole, by its layer or its depths.
#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "VHLR/bsp/PageBox.h"

// Goes down on each side that getSplitSides names, which may be both, and stops at the first leaf
// that hides the point. The cell has to be taken down together with the node.
bool GBspTreeVhlr::isPointHidden(GPointVhlr const& point, GBspTreeNode const& node, GBspTreeCell const& cell,
                                 uint32_t siftMask) const {
  if (node.isLeaf())
    return point.overlapCell(cell) != CELL_MISSED && isPointHiddenInLeaf(point, node.m_objects, siftMask);
  int const sides = point.getSplitSides(cell);
  return ((sides & SPLIT_LOW) && isPointHidden(point, node.getChild(0), cell.getChild(0), siftMask)) ||
         ((sides & SPLIT_HIGH) && isPointHidden(point, node.getChild(1), cell.getChild(1), siftMask));
}

bool GBspTreeVhlr::isPointHiddenInLeaf(GPointVhlr const& point, OccluderList const& occluders,
                                       uint32_t siftMask) const {
  GViewportAttrVhlr const& viewport = point.m_attr->getViewportAttr();
  XYZ const& p = point.m_pnt;
  // The box and the depth range are widened by the viewport's tolerances.
  PageBox const box(p, viewport.m_xyTolerance);
  for (int i = 0; i < occluders.size(); ++i) {
    GBspTreeObjVhlr const& face = *getOccluder(occluders, i);
    if (!box.meets(face) || !(face.getAttr()->m_elementAttr->m_siftFlags & siftMask)) continue;
    // The outline is tested last, only for faces that passed the layer and depth tests. A face
    // that isn't in front as a whole doesn't end the search; the next one is tried.
    if (classifyPointDepth(point, face, p.z, p.z + viewport.m_depthTolerance) == OCCLUSION_IN_FRONT &&
        face.isPointInside(p))
      return true;
  }
  return false;
}
