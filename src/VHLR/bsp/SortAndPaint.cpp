// The order in which the faces of a leaf are tried, and the polygons that are painted in its cell.
#include <utility>

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "VHLR/bsp/TreeSwitches.h"
#include "VHLR/printing/GOutputVhlr.h"
#include "basalt/containers/Sort.h"
#include "pictor/draw/DrawTypes.h"

namespace {

// The place in the list is the priority, and lower numbers are sorted first. The first match wins
// if several flags are set: SiftModelDefault gives 2, and no listed flag gives 0, ahead of all the
// layers.
int getPriority(uint32_t siftFlags) {
  int priority = 1;
  for (uint32_t const layer :
       {SiftDetailBackground, SiftModelDefault, SiftModelDefaultAux, SiftUnderlay, SiftDetailForeground}) {
    if (siftFlags & layer) return priority;
    ++priority;
  }
  return 0;
}

// The larger one comes first.
int compareSizes(double a, double b) { return a > b ? -1 : a < b ? 1 : 0; }
// Smaller first, the opposite of compareSizes.
int compareNumbers(int a, int b) { return a < b ? -1 : a > b ? 1 : 0; }

// The area of the bounding box on the page, not of the face itself.
double getArea(GBspTreeObjVhlr const& face) {
  return (face.getMaxY() - face.getMinY()) * (face.getMaxX() - face.getMinX());
}

// Faces that hide much come first: they are the likeliest to settle a question.
int compareDepths(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b, double areaA, double areaB) {
  // The volume is the box area times the height of the top above the viewport's lowest depth. A
  // face of height 10 and area 4 gives 40 and comes after one of height 5 and area 10, which gives
  // 50. With the mode set, or for equal volumes, the higher top decides, then the higher bottom.
  if (!DebugModes::DontUseOccludedVolumeInVhlrSorting.isSet()) {
    double const lowest = a.getAttr()->getViewportAttr().m_minZ;
    int const order = compareSizes((a.getMaxZ() - lowest) * areaA, (b.getMaxZ() - lowest) * areaB);
    if (order != 0) return order;
  }
  int const order = compareSizes(a.getMaxZ(), b.getMaxZ());
  return order != 0 ? order : compareSizes(a.getMinZ(), b.getMinZ());
}

// Compares in steps, each of which is reached only if those before it are equal: the layer, then
// for model and underlay faces the depth and the area, and last the entity number. Faces of the
// detail layers go straight from the layer to the number.
int compareFaces(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b, bool byDepth) {
  GPolymeshAttrVhlr const &attrA = *a.getAttr(), &attrB = *b.getAttr();
  uint32_t const siftA = attrA.m_elementAttr->m_siftFlags, siftB = attrB.m_elementAttr->m_siftFlags;
  // Faces of different layers are never compared by size, so a large model face can't move ahead
  // of a lower layer.
  if ((siftA ^ siftB) & LAYER_MASK) return compareNumbers(getPriority(siftA), getPriority(siftB));
  if (siftA & (SiftModelDefault | SiftUnderlay | SiftModelDefaultAux)) {
    double const areaA = getArea(a), areaB = getArea(b);
    int order = byDepth ? compareDepths(a, b, areaA, areaB) : 0;
    if (order == 0) order = compareSizes(areaA, areaB);
    if (order != 0) return order;
  }
  return compareNumbers(attrA.m_entityNumber, attrB.m_entityNumber);
}

// Either mode alone still leaves the depths in use: without volumes the heights take over. Only
// both together reduce the order to areas.
void sortOccluders(OccluderList& occluders) {
  bool const byArea =
      DebugModes::DontUseOccludedVolumeInVhlrSorting.isSet() && DebugModes::DontUseHeightInVhlrSorting.isSet();
  auto const compare = byArea ? GBspTreeVhlr::compareOccludersByArea : GBspTreeVhlr::compareOccluders;
  // Faces that compare as equal keep the order they had in the leaf, so the result doesn't change
  // from one sort to the next.
  stableInsertionSort(occluders.begin(), occluders.end(), [compare](GBspTreeObj const* a, GBspTreeObj const* b) {
    return compare(static_cast<GBspTreeObjVhlr const&>(*a), static_cast<GBspTreeObjVhlr const&>(*b)) < 0;
  });
}

// The whole cell, at the depths of the background's corners.
Owner<GPolygonVhlr> makeCellFragment(GBspTreeCell const& cell, GBspTreeObjVhlr const& background) {
  // Corner i takes the depth of the background's point i, so the background needs at least four
  // points, in the order used here: low x and y first, then along x.
  FragmentCorners corners;
  double const xs[4] = {cell.m_min[0], cell.m_max[0], cell.m_max[0], cell.m_min[0]};
  double const ys[4] = {cell.m_min[1], cell.m_min[1], cell.m_max[1], cell.m_max[1]};
  for (int i = 0; i < 4; ++i) corners.m_points.append(XYZ(xs[i], ys[i], background.getPoint(i)[2]));
  return GPolygonVhlr::make(background, std::move(corners));
}

}

int GBspTreeVhlr::compareOccluders(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b) {
  return compareFaces(a, b, /*byDepth=*/true);
}
int GBspTreeVhlr::compareOccludersByArea(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b) {
  return compareFaces(a, b, /*byDepth=*/false);
}

void GBspTreeVhlr::sortAndPaint(GBspTreeObjVhlr const& background) {
  sortAndPaintNode(getRootCell(), getRoot(), background);
}

// Sorts the list in the leaf itself, so the order remains there for whoever walks the occluders by
// index afterwards, such as the tracing of lines.
void GBspTreeVhlr::sortAndPaintNode(GBspTreeCell const& cell, GBspTreeNode& node, GBspTreeObjVhlr const& background) {
  if (!node.isLeaf()) {
    for (int const side : {0, 1}) sortAndPaintNode(cell.getChild(side), node.getChild(side), background);
    return;
  }
  OccluderList& occluders = node.m_objects;
  // A leaf without faces paints nothing, not even the background.
  if (occluders.empty()) return;
  sortOccluders(occluders);
  // One fragment stands for the whole cell here, and the faces come in only as its occluders.
  if (!m_paintsObjects) return paintFragment(makeCellFragment(cell, background), occluders, /*paintObjects=*/false);

  Arr<GBspTreeObjVhlr const*> paintable;
  collectPaintable(occluders, &paintable);
  // A face that reaches several leaves is painted piece by piece, each clipped to its cell. It is
  // tried against the full sorted list, including faces that aren't painted themselves.
  for (GBspTreeObjVhlr const* face : paintable) {
    FragmentCorners corners(*face);
    if (corners.clipToCell(cell))
      paintFragment(GPolygonVhlr::make(*face, std::move(corners)), occluders, /*paintObjects=*/true);
  }
}

// Without images and what can't be told from the paper, unless the background is to be kept.
void GBspTreeVhlr::collectPaintable(OccluderList const& occluders, Arr<GBspTreeObjVhlr const*>* paintable) const {
  uint32_t const paper = m_output->getBkColor();
  for (int i = 0; i < occluders.size(); ++i) {
    GBspTreeObjVhlr const* const face = getOccluder(occluders, i);
    GPolymeshAttrVhlr const& attr = *face->getAttr();
    // Comes before the other tests, so PF_KEEP_BACKGROUND can't bring an image back.
    if (attr.m_flags & GPolymeshAttrVhlr::PF_IMAGE) continue;
    // Equal bits cancel out, so only a difference within COLOR_MASK sets the face apart from the
    // paper.
    bool const looksLikePaper = ((attr.m_color ^ paper) & COLOR_MASK) == 0;
    bool const isLeftOut = looksLikePaper || (attr.m_elementAttr->m_flags & GElementAttrVhlr::EF_NOT_PAINTED);
    if (!isLeftOut || (attr.m_flags & GPolymeshAttrVhlr::PF_KEEP_BACKGROUND)) paintable->append(face);
  }
}
