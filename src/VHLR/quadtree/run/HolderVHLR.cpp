/*
 * Keeps the boxes and search trees of a holder, and merges and sorts holders. Both trees are laid
 * out over m_box, and the face tree enters each face by its m_viewBox, so the boxes must be up to
 * date before a tree is made. A tree that exists is used as it stands until releaseTrees drops it.
 */
#include "VHLR/quadtree/run/HolderVHLR.h"

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/NearPlaneSections.h"
#include "VHLR/shared/CurvePoints.h"

constexpr int MAX_CELL_ELEMENTS = 16;

void HolderVHLR::releaseTrees() {
  // Lines point to their segments in the tree, so they let go of them before it is dropped. Empty
  // slots are allowed here.
  for (int i = m_lines.size() - 1; i >= 0; --i)
    if (m_lines[i]) m_lines[i]->m_treeObject = nullptr;
  m_lineTree.reset();
  m_faceTree.reset();
}

void HolderVHLR::releaseStageData() {
  releaseTrees();
  for (int i = m_faces.size() - 1; i >= 0; --i) m_faces[i]->deleteTriangleTree();
}

void HolderVHLR::absorb(HolderVHLR& other) {
  // Has to come before the lines move, as it clears their pointers into the tree of the old
  // holder.
  other.releaseTrees();
  if (m_lineTree || m_faceTree) releaseTrees();  // not once more for each of many holders
  m_faces.appendAll(std::move(other.m_faces));
  m_lines.appendAll(std::move(other.m_lines));
  m_sections.appendAll(std::move(other.m_sections));
  m_instances.appendAll(std::move(other.m_instances));
  m_box.add(other.m_box);
}

void HolderVHLR::ensureFaceTree() {
  if (m_faceTree || m_faces.empty()) return;
  m_faceTree = makeViewTree(m_box, /*maxAbsTreeDepth=*/8, MAX_CELL_ELEMENTS, getDefaultVertexEps());
  for (int i = m_faces.size() - 1; i >= 0; --i) {
    FaceVHLR* const face = m_faces[i];
    if (face->hasFlag(FaceVHLR::REGION | FaceVHLR::NOT_HIDING) || face->isAnnotation()) continue;
    m_faceTree->append(new GQuadTreeRectangle(face->m_viewBox.m_min, face->m_viewBox.m_max, face));
  }
  m_faceTree->reallocByRealSize();
}

void HolderVHLR::ensureLineTree(bool perspective) {
  if (m_lineTree || m_lines.empty()) return;
  m_lineTree = makeViewTree(m_box, /*maxAbsTreeDepth=*/12, MAX_CELL_ELEMENTS, getDefaultVertexEps());
  for (int i = m_lines.size() - 1; i >= 0; --i)
    if (m_lines[i]->isOccluding()) appendLineSegments(*this, *m_lines[i], perspective);
}

void appendLineSegments(HolderVHLR& holder, LineVHLR& line, bool perspective) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, perspective);
  for (int i = 1; i < pnts.size(); ++i) {
    auto* const segment = new GQuadTreeLine(line.m_treeObject, pnts[i - 1], pnts[i], &line, i, pnts.size());
    // The first segment that the tree accepts becomes the line's m_treeObject and is passed to
    // those made after it. Until then they are made with null.
    if (holder.m_lineTree->append(segment) && !line.m_treeObject) line.m_treeObject = segment;
  }
}

void computeHolderBox(HolderVHLR& holder, Outline* lineBox, Outline* faceBox) {
  Outline lines, faces;
  for (int i = holder.m_lines.size() - 1; i >= 0; --i) {
    LineVHLR& line = *holder.m_lines[i];
    updateLineViewBox(line, holder.m_view->isPerspective());
    if (isNearPlaneSection(line))
      addSectionInCropRegion(line, lines);
    else
      lines.add(line.m_viewBox);
  }
  for (int i = holder.m_faces.size() - 1; i >= 0; --i)
    if (updateFaceViewBox(*holder.m_faces[i])) faces.add(holder.m_faces[i]->m_viewBox);
  // Has to follow the loop over the faces, which refreshes the very boxes that are widened here.
  for (int i = 0; i < holder.m_lines.size(); ++i) {
    LineVHLR const& line = *holder.m_lines[i];
    if (!isNearPlaneSection(line)) continue;
    line.m_ownerFace->m_viewBox.add(line.m_viewBox);  // round sections bulge over the edges
    faces.add(line.m_viewBox);
  }
  holder.m_box = lines;
  holder.m_box.add(faces);
  if (lineBox) *lineBox = lines;
  if (faceBox) *faceBox = faces;
}

void sortHoldersByDepth(Arr<HolderVHLR*>& holders) {
  // The sum is twice the middle depth, which sorts just as well: a box from 0 to 4 gives 4 and
  // goes before one from 1 to 2, which gives 3.
  auto const getDepth = [](HolderVHLR const* holder) { return holder->m_box.m_min[2] + holder->m_box.m_max[2]; };
  std::stable_sort(holders.begin(), holders.end(), [&](HolderVHLR const* a, HolderVHLR const* b) {
    // Two empty holders count as equal, as the sort demands, and keep their order.
    if (!a->m_rep || !b->m_rep) return !a->m_rep && b->m_rep;
    return getDepth(a) > getDepth(b);
  });
}
