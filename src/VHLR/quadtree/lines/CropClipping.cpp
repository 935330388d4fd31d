/*
 * Clips lines against crop planes, each given as a point and a normal, and keeps what lies on the
 * side to which the normal points. clipByCropPlanes first compares each plane with the box of the
 * whole scene, and goes through the single lines just where the plane cuts that box. Lines that
 * cross are split, and a test point of each piece decides whether it stays. What is dropped as
 * lying outside gets release() before its object is destroyed. The frame lines at the end are made
 * independently of the clipping.
 */
#include "VHLR/quadtree/lines/CropClipping.h"

#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

namespace {

// The result of bboxPositionWithRespectToPlane is cast to this type, so the values can't be
// renumbered.
enum Side : int { OUTSIDE = -1, CUT = 0, INSIDE = 1 };

struct CropPlane {
  double const *m_pnt, *m_normal;

  Side locate(Outline const& box) const {
    return Side(bboxPositionWithRespectToPlane(box.m_min, box.m_max, m_pnt, m_normal));
  }
};

// Annotations aren't cut: one that the plane merely touches with its box is marked as a whole.
// Without a plane, all of them are.
void removeAnnotations(OwnerArr<FaceVHLR>* faces, CropPlane const* plane) {
  for (int i = 0; faces && i < faces->size(); ++i) {
    FaceVHLR* const face = (*faces)[i];
    if (face->isAnnotation() && (!plane || plane->locate(face->m_viewBox) != INSIDE)) face->setFlag(FaceVHLR::DONE);
  }
}

void removeLines(OwnerArr<LineVHLR>& lines) {
  for (int i = lines.size() - 1; i >= 0; --i) lines[i]->release();
  lines.clear();
}

// True: something was removed or split.
bool clipLines(OwnerArr<LineVHLR>& lines, CropPlane const& plane, bool perspective) {
  OwnerArr<LineVHLR> before, cut;
  // The list is emptied first and refilled at the end, with the untouched lines before the new
  // pieces.
  before.swap(lines);
  bool hasChanged = false;
  for (int i = before.size() - 1; i >= 0; --i) {
    Owner<LineVHLR>& line = before.slot(i);
    // In perspective the box of a line isn't compared with the plane. Each line goes through the
    // splitting, and if that finds no crossing, the test point below decides.
    Side side = perspective ? CUT : plane.locate(line->m_viewBox);
    if (side == CUT) {
      OwnerArr<LineVHLR> pieces;
      if (splitAtPlaneCrossings(*line, plane.m_pnt, plane.m_normal, perspective, pieces)) {
        keepPiecesInsideCropPlane(cut, pieces, plane.m_pnt, plane.m_normal);
        line.reset();
        hasChanged = true;
        continue;
      }
      // A line that wasn't split lies on one side, so a single point of it is enough.
      side = isTestPointBehindPlane(*line, plane.m_pnt, plane.m_normal) ? OUTSIDE : INSIDE;
    }
    if (side == INSIDE) continue;
    line->release();
    line.reset();
    hasChanged = true;
  }
  // Lines that were split or removed have left empty slots in `before`, which must not get into
  // the result.
  for (OwnerArr<LineVHLR>* const list : {&before, &cut})
    for (int i = 0; i < list->size(); ++i)
      if ((*list)[i]) lines.append(std::move(list->slot(i)));
  return hasChanged;
}

// On a detail layer the first pair is that of the view's own depth, which doesn't count there.
int getFirstPair(AuxDataVHLR const& view, bool detailLayer, int numEntries) {
  // Entries are counted here, two for each plane. With 10 entries on a detail layer the loop of
  // the caller starts at pair 1 and tests four planes; with 2 it tests none.
  return !view.isPerspective() && detailLayer && (numEntries == 2 || numEntries == 10) ? 1 : 0;
}

// The box of a perspective scene is in divided coordinates, but the planes are not, so it has to
// be undivided before the two are compared.
Outline getBoxInSpace(Outline const& box, bool perspective) {
  if (!perspective) return box;
  double divided[6], undivided[6];
  std::copy_n(box.m_min, 3, divided);
  std::copy_n(box.m_max, 3, divided + 3);
  perspectiveUndivideBox(divided, undivided);
  return Outline(undivided, undivided + 3);
}

}

bool clipByCropPlanes(AuxDataVHLR const& view, bool detailLayer, Outline const& box, OwnerArr<LineVHLR>& lines,
                      OwnerArr<FaceVHLR>* faces) {
  Arr<double[3]> const& entries = view.getComputedCropPlanes();
  if (entries.size() % 2 != 0) return A_FAIL(false, 8, "Odd number of crop params");
  bool const perspective = view.isPerspective();
  // In perspective the annotations are left alone, as if no faces had been given.
  OwnerArr<FaceVHLR>* const annotated = perspective ? nullptr : faces;
  Outline const testBox = getBoxInSpace(box, perspective);
  bool hasChanged = false;
  for (int i = getFirstPair(view, detailLayer, entries.size()); i < entries.size() / 2; ++i) {
    CropPlane const plane = {entries[2 * i], entries[2 * i + 1]};
    switch (plane.locate(testBox)) {
      case INSIDE:
        break;
      // One plane with the whole scene behind it leaves nothing for the others to cut, so the loop
      // ends here.
      case OUTSIDE:
        removeLines(lines);
        removeAnnotations(annotated, /*plane=*/nullptr);
        return true;
      case CUT:
        if (clipLines(lines, plane, perspective)) hasChanged = true;
        removeAnnotations(annotated, &plane);
    }
  }
  return hasChanged;
}

void keepPiecesInsideCropPlane(OwnerArr<LineVHLR>& lines, OwnerArr<LineVHLR>& pieces, double const planePnt[3],
                               double const planeNormal[3]) {
  for (int i = pieces.size() - 1; i >= 0; --i) {
    // Each piece is moved out of its slot, so the final clear() destroys no piece that was kept.
    // Walking from the back appends them in reverse order.
    Owner<LineVHLR> piece = std::move(pieces.slot(i));
    if (isTestPointBehindPlane(*piece, planePnt, planeNormal))
      piece->release();
    else
      lines.append(std::move(piece));
  }
  pieces.clear();
}

bool isTestPointBehindPlane(LineVHLR const& line, double const planePnt[3], double const planeNormal[3]) {
  XYZ pnt;
  // The point on the drawn chords is preferred, because near a plane a curved edge and its chord
  // can lie on different sides.
  if (!line.getDrawnTestPoint(pnt))
    line.getTestPoint(pnt, line.m_start, line.m_end);  // lines are cut as they are drawn
  // A point on the plane, within the tolerance, counts as inside.
  return vecDot(pnt - XYZ(planePnt), planeNormal) <= -DOUBLE_EPS;
}

void makeSceneFrameLines(Outline const& box, OwnerArr<GCurve>& curves, OwnerArr<LineVHLR>& lines, bool perspective) {
  double const eps = getDefaultVertexEps(), z = box.m_max[2];
  // The corners are pulled in by the vertex tolerance, so that the frame lies just within the box
  // and not on its border.
  double const x0 = box.m_min[0] + eps, x1 = box.m_max[0] - eps, y0 = box.m_min[1] + eps, y1 = box.m_max[1] - eps;
  XYZ corners[] = {{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}};
  if (perspective)
    for (XYZ& corner : corners) perspectiveUndivide(corner);
  for (int i = 0; i < 4; ++i) {
    // The modulo closes the frame: the fourth line runs from corner 3 back to corner 0.
    auto* const curve = new GLine(/*isBound=*/true, corners[i], corners[(i + 1) % 4], -1);
    curves.append(curve);
    Owner<LineVHLR> line = createGCurveVHLR(/*instance=*/nullptr, /*ownerFace=*/nullptr, curve, /*parent=*/nullptr);
    line->setFlag(LineVHLR::MARKED, false);
    updateLineViewBox(*line, perspective);
    lines.append(std::move(line));
  }
}
