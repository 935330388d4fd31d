#include "VHLR/quadtree/run/FillRegions.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/faces/PointClassification.h"
#include "VHLR/quadtree/faces/PointVisibility.h"
#include "VHLR/quadtree/faces/RebuiltFaces.h"
#include "VHLR/quadtree/lines/CropClipping.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/FaceCrossings.h"
#include "VHLR/quadtree/run/HideBetweenHolders.h"
#include "VHLR/quadtree/run/HideByFaces.h"
#include "VHLR/quadtree/run/NearPlaneSections.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "topology/faces/Face.h"

static bool isInScene(XYZ seen, Outline const& box, bool perspective) {
  if (perspective) perspectiveDivide(seen);
  return seen.x >= box.m_min[0] && seen.x <= box.m_max[0] && seen.y >= box.m_min[1] && seen.y <= box.m_max[1];
}

// What lies outside of this or behind it can't hide the point.
static Outline getHidingRange(double const viewPnt[3], FaceVHLR const& face, bool perspective) {
  return perspective ? face.m_viewBox : Outline(viewPnt, viewPnt);
}

// Where the line at the height y crosses an outline that fills the box; in rising order.
static Arr<double> findOutlineCrossings(GQuadTree const& outline, Outline const& box, double y) {
  XYZ const left(box.m_min[0], y, 0), right(box.m_max[0], y, 0);
  GFastArray found;
  outline.find(GQuadTreeLine(nullptr, left, right, /*object=*/nullptr, /*pos=*/1, /*posMax=*/2), found);
  Arr<double> crossings;
  for (int i = 0; i < found.size(); ++i) {
    auto const& segment = *static_cast<GQuadTreeLine const*>(found[i]);
    XYZ const start(segment.getStart()), end(segment.getEnd());
    if ((start.y > y) != (end.y > y)) crossings.append(start.x + (end.x - start.x) * (y - start.y) / (end.y - start.y));
  }
  std::sort(crossings.begin(), crossings.end());
  return crossings;
}

namespace {

// Fills the regions of one scene.
class FillRegionStage {
 public:
  FillRegionStage(Arr<HolderVHLR*> const& holders, double scale, Outline const& box, bool perspective)
      : m_holders(holders), m_scale(scale), m_box(box), m_perspective(perspective) {
    for (int i = holders.size() - 1; i >= 0; --i) {
      if (holders[i]->m_rep) addCoveringLines(holders[i]->m_lines);
    }
    makeSceneFrameLines(box, m_frameCurves, m_frameLines, perspective);
    for (int i = m_frameLines.size() - 1; i >= 0; --i) m_coveringLines.append(m_frameLines[i]);
    buildLineTree();
    buildHolderTree();
  }

  void processHolder(HolderVHLR& holder) {
    OwnerArr<FaceVHLR> hidden;
    for (int i = holder.m_faces.size() - 1; i >= 0; --i) {  // regions that join on the way are left out
      FaceVHLR& face = *holder.m_faces[i];
      if (face.hasFlag(FaceVHLR::DONE)) continue;
      if (face.isAnnotation()) {
        if (!m_perspective && !isVisible(face, /*isCut=*/false)) face.setFlag(FaceVHLR::DONE);
      } else if (face.hasFlag(FaceVHLR::FILLED) && !(isCrossed(face) && drawFillByLines(holder, face))) {
        cutIntoRegions(holder, face, hidden);
      }
    }
    discardFaces(hidden);
  }

 private:
  void addCoveringLines(OwnerArr<LineVHLR> const& lines) {
    for (int i = lines.size() - 1; i >= 0; --i) {
      LineVHLR* const line = lines[i];
      if ((line->hasFlag(LineVHLR::OUTLINE) || isNearPlaneSection(*line)) &&
          !line->hasFlag(LineVHLR::RETOUCH_SEGMENT | LineVHLR::KEPT_HIDDEN))
        m_coveringLines.append(line);
    }
  }

  void buildLineTree() {
    Outline box;
    for (LineVHLR const* line : m_coveringLines) box.add(line->m_viewBox);
    m_lineTree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
    for (LineVHLR const*& line : m_coveringLines) {
      Outline const& lineBox = line->m_viewBox;
      if (!lineBox.isEmpty()) m_lineTree->append(new GQuadTreeRectangle(lineBox.m_min, lineBox.m_max, &line));
    }
  }

  // Those whose boxes meet that of the face and aren't behind it, from the last to the first.
  void findLinesOver(Outline const& box, Arr<LineVHLR const* const*>& lines) const {
    GFastArray found;
    m_lineTree->find(GQuadTreeRectangle(box.m_min, box.m_max, /*object=*/nullptr), found);
    for (int i = 0; i < found.size(); ++i) {
      auto* const line = static_cast<LineVHLR const* const*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
      Outline const& lineBox = (*line)->m_viewBox;
      if (box.m_min[0] <= lineBox.m_max[0] && lineBox.m_min[0] <= box.m_max[0] && box.m_min[1] <= lineBox.m_max[1] &&
          lineBox.m_min[1] <= box.m_max[1] && box.m_min[2] <= lineBox.m_max[2])
        lines.append(line);
    }
    std::sort(lines.begin(), lines.end(), std::greater<>());
  }

  void buildHolderTree() {
    Arr<Outline> boxes(m_holders.size());
    Outline box;
    for (int i = 0; i < m_holders.size(); ++i) {
      OwnerArr<FaceVHLR> const& faces = m_holders[i]->m_faces;
      for (int k = 0; k < faces.size(); ++k) boxes[i].add(faces[k]->m_viewBox);
      box.add(boxes[i]);
    }
    m_holderTree = makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, /*eps=*/0);
    for (int i = 0; i < m_holders.size(); ++i)
      if (!boxes[i].isEmpty())
        m_holderTree->append(new GQuadTreeRectangle(boxes[i].m_min, boxes[i].m_max, m_holders[i]));
  }

  // As isFaceRegionVisible, but without asking every holder. What was cut ends at the near plane, though along chords: where
  // it is narrow, a point of the face itself may lie before the plane.
  bool isVisible(FaceVHLR const& face, bool isCut) const {
    XYZ pnt;
    if (!face.getInteriorPoint(pnt) || !isInScene(pnt, m_box, m_perspective)) return false;
    if (!isCut && !isFacePointDrawn(face, pnt)) return false;
    Outline const range = getHidingRange(pnt, face, m_perspective);
    GFastArray found;
    m_holderTree->find(GQuadTreeRectangle(range.m_min, range.m_max, /*object=*/nullptr), found);
    Arr<HolderVHLR*> holders;
    for (int i = 0; i < found.size(); ++i)
      holders.append(static_cast<HolderVHLR*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject()));
    return isPointVisibleInHolders(pnt, face, holders, m_perspective);
  }

  static bool isCrossed(FaceVHLR const& face) {
    FaceVHLR const* const base = face.getBaseFace();
    return face.hasFlag(FaceVHLR::FILL_CROSSED) || (base && base->hasFlag(FaceVHLR::FILL_CROSSED));
  }

  // Outlines don't bound what is seen of a face through which something runs: its filling is hidden line by line. False:
  // it has none that can be drawn so.
  bool drawFillByLines(HolderVHLR& holder, FaceVHLR& face) const {
    OwnerArr<LineVHLR> lines;
    if (!face.buildFillBoundary(m_perspective, m_scale, lines)) return false;
    if (lines.empty()) return true;
    bool const isDetail = face.hasFlag(FaceVHLR::ON_DETAIL_BACKGROUND | FaceVHLR::ON_DETAIL_FOREGROUND);
    (void)clipByCropPlanes(*face.getViewRecord(), isDetail, face.m_viewBox, lines, /*faces=*/nullptr);
    splitAndHideLineList(m_holders, holder, face.m_viewBox, lines, m_perspective);
    if (lines.empty())
      face.setFlag(FaceVHLR::NO_FILLING);
    else
      face.rebuildFilling(m_scale, lines);
    return true;
  }

  void cutIntoRegions(HolderVHLR& holder, FaceVHLR& face, OwnerArr<FaceVHLR>& hidden) {
    OwnerArr<GCurve> crossings;
    OwnerArr<LineVHLR> pieces;
    face.buildLoopTree();
    findCoveringPieces(face, crossings, pieces);
    face.deleteLoopTree();
    if (pieces.empty() && face.countOuterLoops() <= 1) {
      face.setFlag(isVisible(face, /*isCut=*/false) ? FaceVHLR::FILL_VISIBLE : FaceVHLR::DONE);
      return;
    }
    OwnerArr<FaceVHLR> regions;
    face.rebuildVisibleRegion(pieces, m_perspective, regions);
    face.setFlag(FaceVHLR::DONE);
    for (int i = regions.size() - 1; i >= 0; --i) {
      if (isVisible(*regions[i], /*isCut=*/!pieces.empty())) {
        regions[i]->setFlag(FaceVHLR::FILL_VISIBLE);
        holder.m_faces.append(std::move(regions.slot(i)));
      } else {
        hidden.append(std::move(regions.slot(i)));
      }
    }
  }

  // The lines, or pieces of them, that are seen inside the outline of the face. Some lie on the curves of crossings.
  void findCoveringPieces(FaceVHLR const& face, OwnerArr<GCurve>& crossings, OwnerArr<LineVHLR>& out) {
    Outline const& box = face.m_viewBox;
    Owner<GQuadTree> const tree =
        makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, getDefaultVertexEps());
    face.appendToTree(*tree, m_perspective);
    Arr<LineVHLR const* const*> lines;
    findLinesOver(box, lines);
    for (LineVHLR const* const* line : lines)
      if (isNearPlaneSection(**line, face)) appendSegments(**line, *tree);
    bool isCovered = false;
    // Regions are bounded by the chords of the outline, and a curved face may end short of them. What covers it doesn't
    // close without the pieces in between. Edges of a flat face are asked about too: those of its round holes run over it,
    // beyond the chords.
    auto const cutsFace = [&](LineVHLR const& piece) {
      bool const isOver = isOverFace(piece, face);
      if (!isOver && (boundsFace(piece, face) || !isInsideOutline(piece, *tree, box))) return false;
      isCovered = isCovered || isOver || isPartlyOverFace(piece, face);
      return true;
    };
    auto const addPieces = [&](LineVHLR const& line) {
      Arr<double> params;
      findCrossings(*tree, line, params);
      if (params.empty()) {
        if (cutsFace(line)) out.append(line.clone());
        return;
      }
      OwnerArr<LineVHLR> pieces;
      makePieces(line, params, pieces, m_perspective, /*forceParametric=*/true, /*paramsArePieceLocal=*/true);
      for (int i = 0; i < pieces.size(); ++i)
        if (cutsFace(*pieces[i])) out.append(std::move(pieces.slot(i)));
    };
    for (LineVHLR const* const* place : lines) {
      LineVHLR const& line = **place;
      if (isSectionForOthers(line, face)) continue;
      if (isNearPlaneSection(line, face)) {
        out.append(line.clone());
        isCovered = true;
      } else {
        addPieces(line);
      }
    }
    if (face.getTypeCode() == FaceVHLR::TYPE_FACE) {
      if (!m_faceCrossings) m_faceCrossings.emplace(m_holders, m_perspective);
      OwnerArr<LineVHLR> crossingLines;
      m_faceCrossings->find(static_cast<FaceFaceVHLR const&>(face), isCrossed(face), crossings, crossingLines);
      if (m_perspective) clipToPicture(face, crossingLines);
      for (int i = 0; i < crossingLines.size(); ++i) addPieces(*crossingLines[i]);
    }
    if (!isCovered) out.clear();
  }

  // What runs on behind the viewer would appear before him, upside down.
  void clipToPicture(FaceVHLR const& face, OwnerArr<LineVHLR>& lines) const {
    Outline box = m_box;
    box.m_max[2] = 1;  // past the viewer: of the scene it ends at the near plane
    (void)clipByCropPlanes(*face.getViewRecord(), /*detailLayer=*/false, box, lines, /*faces=*/nullptr);
  }

  void appendSegments(LineVHLR const& line, GQuadTree& tree) const {
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, m_perspective);
    for (int i = 1; i < pnts.size(); ++i)
      tree.append(new GQuadTreeLine(nullptr, pnts[i - 1], pnts[i], /*object=*/nullptr, i, pnts.size()));
  }

  // In rising order.
  void findCrossings(GQuadTree const& tree, LineVHLR const& line, Arr<double>& params) const {
    constexpr int MAX_NEW_PARAMS = 100000;
    auto const compact = [&params] {
      if (params.empty()) return;
      std::sort(params.begin(), params.end());
      removeNearDuplicateParams(params);
    };
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, m_perspective);
    GFastArray found;
    int numCompacted = 0;
    for (int i = 1; i < pnts.size(); ++i) {
      GQuadTreeLine const segment(nullptr, pnts[i - 1], pnts[i], /*object=*/nullptr, i, pnts.size());
      if (!tree.find(segment, found)) continue;
      for (int k = 0; k < found.size(); ++k) {
        (void)segment.findIntersections(*static_cast<GQuadTreeLine const*>(found[k]), params, getDefaultVertexEps());
        if (params.size() - numCompacted <= MAX_NEW_PARAMS) continue;
        compact();
        numCompacted = params.size();
      }
    }
    compact();
    if (m_perspective && !params.empty()) perspectiveCorrectParams(pnts, params);
  }

  // Regions have sections of their own, which end at silhouettes and bound nothing else. That of the whole face covers them
  // only where it runs over another part of the face.
  static bool isSectionForOthers(LineVHLR const& line, FaceVHLR const& face) {
    return isNearPlaneSection(line) && line.m_ownerFace != &face &&
           (line.m_ownerFace->hasFlag(FaceVHLR::REGION) ||
            (line.m_ownerFace == face.getBaseFace() && isOnRegion(line, face, DOUBLE_EPS)));
  }

  // The line lies on the face that the region is a part of.
  static bool isOnRegion(LineVHLR const& line, FaceVHLR const& part, double tol) {
    auto const& region = static_cast<FaceFaceVHLR const&>(part);
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, /*perspective=*/false);
    XYZ middle = (XYZ(pnts[0]) + XYZ(pnts[1])) * 0.5;
    region.getInverseViewTrf().transformPoint(middle);
    UV uv;
    if (region.m_face->projectPntToSurf(middle, uv)) return true;
    putUvIntoSurfacePeriod(region.m_face, uv);
    return classifyPointInFace(region, uv, tol) != PNT_OUTSIDE;
  }

  bool isOverFace(LineVHLR const& line, FaceVHLR const& face) const {
    double pnt[3], hit[3], dist;
    line.getTestPoint(pnt, line.m_start, line.m_end);
    return face.intersectViewRay(pnt, m_perspective, hit, &dist) && isFacePointDrawn(face, hit);
  }

  // The test point of a piece that runs along the outline may lie beside the face.
  bool isPartlyOverFace(LineVHLR const& piece, FaceVHLR const& face) const {
    Arr<double[3]> pnts;
    piece.getViewPoints(pnts, /*perspective=*/false);
    double hit[3], dist;
    for (int i = 1; i + 1 < pnts.size(); ++i)
      if (face.intersectViewRay(pnts[i], m_perspective, hit, &dist)) return true;
    return false;
  }

  // Of the outline of a whole face, the lines that bound another region may run over this one.
  static bool boundsFace(LineVHLR const& line, FaceVHLR const& face) {
    FaceVHLR const* const base = face.getBaseFace();
    return line.liesOnFace(face) || (base && line.liesOnFace(*base) && isOnRegion(line, face, getDefaultTessTol()));
  }

  // As the line and the outline are drawn. An outline that the near plane has opened surrounds nothing.
  bool isInsideOutline(LineVHLR const& line, GQuadTree const& outline, Outline const& box) const {
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, m_perspective);
    int const middle = pnts.size() / 2;
    XYZ const pnt = (XYZ(pnts[middle - 1]) + XYZ(pnts[middle])) * 0.5;
    Arr<double> const crossings = findOutlineCrossings(outline, box, pnt.y);
    auto const numBefore = std::lower_bound(crossings.begin(), crossings.end(), pnt.x) - crossings.begin();
    return crossings.size() % 2 == 0 && numBefore % 2 != 0;
  }

  Arr<HolderVHLR*> const& m_holders;
  double const m_scale;
  Outline const m_box;
  bool const m_perspective;
  Arr<LineVHLR const*> m_coveringLines;
  Owner<GQuadTree> m_lineTree;                   // their boxes; each object is a place in the array
  Owner<GQuadTree> m_holderTree;                 // the boxes of their faces
  std::optional<FaceCrossings> m_faceCrossings;  // made for the first filled face
  OwnerArr<GCurve> m_frameCurves;
  OwnerArr<LineVHLR> m_frameLines;
};

}

void computeFillRegions(Arr<HolderVHLR*> const& holders, double scale, Outline const& box, bool perspective,
                        VHLRProgressIndicator* progress) {
  if (holders.empty()) return;
  FillRegionStage stage(holders, scale, box, perspective);
  if (progress) progress->beginPhase(VHLRProgressIndicator::PHASE_FILL_REGIONS, holders.size());
  for (int i = holders.size() - 1; i >= 0; --i) {
    if (progress && !progress->step()) return;
    if (holders[i]->m_rep) stage.processHolder(*holders[i]);
  }
}

bool isFaceRegionVisible(FaceVHLR const& face, Outline const& box, Arr<HolderVHLR*> const& holders, bool perspective) {
  XYZ pnt;
  return face.getInteriorPoint(pnt) && isInScene(pnt, box, perspective) &&
         isPointVisibleInHolders(pnt, face, holders, perspective);
}

bool isPointVisibleInHolders(double const viewPnt[3], FaceVHLR const& face, Arr<HolderVHLR*> const& holders,
                             bool perspective) {
  Outline const query = getHidingRange(viewPnt, face, perspective);
  GFastArray found;
  for (int i = holders.size() - 1; i >= 0; --i) {
    HolderVHLR& holder = *holders[i];
    if (!holder.m_rep || holder.m_faces.empty()) continue;
    holder.ensureFaceTree();
    holder.m_faceTree->find(GQuadTreeRectangle(query.m_min, query.m_max, /*object=*/nullptr), found);
    for (int k = found.size() - 1; k >= 0; --k) {
      FaceVHLR& other = *static_cast<FaceVHLR*>(static_cast<GQuadTreeRectangle*>(found[k])->getObject());
      Outline const& box = other.m_viewBox;
      bool const mayHide = query.m_min[0] <= box.m_max[0] && box.m_min[0] <= query.m_max[0] &&
                           query.m_min[1] <= box.m_max[1] && box.m_min[1] <= query.m_max[1] &&
                           box.m_max[2] > query.m_min[2] && canFaceAffectObject(face, other);
      if (mayHide && !other.isPointVisible(viewPnt, perspective, /*isOwnFace=*/false, /*touchesOutline=*/nullptr))
        return false;
    }
  }
  return true;
}
