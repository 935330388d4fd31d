#include "VHLR/quadtree/run/HideByFaces.h"

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreePoints.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/HideBetweenHolders.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/DebugMode.h"

namespace {

DebugModes::DebugMode const s_dontCutAtFaces("DontUseFaceLineIntersectionInVHLR", 5, "");

bool mayBeHidden(LineVHLR const& line, Outline const& facesBox) {
  return overlapInView(line.m_viewBox, facesBox) && line.m_viewBox.m_min[2] <= facesBox.m_max[2] &&
         !line.hasFlag(LineVHLR::EXCLUDED | LineVHLR::NOT_CUT_BY_FACES) &&
         (!line.hasFlag(LineVHLR::DONE) || line.hasFlag(LineVHLR::KEPT_HIDDEN));
}

FaceVHLR* faceAt(GFastArray const& found, int i) {
  return static_cast<FaceVHLR*>(static_cast<GQuadTreeRectangle*>(found[i])->getObject());
}

// The faces that may cover a point of the line.
void findCandidates(HolderVHLR const& faceHolder, LineVHLR const& line, XYZ const& pnt, bool perspective,
                    GFastArray& found) {
  Outline box = line.m_viewBox;
  if (perspective) {
    (void)faceHolder.m_faceTree->find(GQuadTreeRectangle(box.m_min, box.m_max, /*object=*/nullptr), found);
  } else {
    box = Outline(pnt, pnt);
    (void)faceHolder.m_faceTree->find(GQuadTreePoint(pnt), found);
  }
  int numLeft = 0;
  for (int i = 0; i < found.size(); ++i) {
    Outline const& faceBox = faceAt(found, i)->m_viewBox;
    if (overlapInView(faceBox, box) && box.m_min[2] <= faceBox.m_max[2]) found.put(numLeft++, found[i]);
  }
  found.shrink(found.size() - numLeft);
}

// Whether a piece that a face hides only by its outline is in front of that face at the same distance from its other end.
// Two lines that coincide in the view and pass each other in depth may be tested on either side of that place, and each be
// hidden there: the facades of two storeys, slightly out of line, would lose the line between them.
bool passesOutlineInDepth(LineVHLR& line, FaceVHLR& face, bool perspective) {
  XYZ pnt;
  line.getTestPoint(pnt, line.m_end, line.m_start);
  bool touchesOutline;  // asked for, or an outline would hide nothing
  if (!line.isVisibleAgainstFace(face, pnt, perspective, &touchesOutline)) return false;
  // It may also lie beside the face. Then it would be visible from behind, too.
  double const zBehind = face.m_viewBox.m_min[2] - 1;
  if (perspective)
    pnt = pnt * (zBehind / pnt.z);
  else
    pnt.z = zBehind;
  return !line.isVisibleAgainstFace(face, pnt, perspective, &touchesOutline);
}

// Whether a face hides a point of the line. askedToShow: that face asks to show it as hidden, as its outline runs through
// the point. isTestPoint: the point stands for the whole piece.
bool isHiddenByFaces(HolderVHLR const& faceHolder, LineVHLR& line, XYZ const& pnt, bool perspective, bool isTestPoint,
                     bool* askedToShow) {
  thread_local GFastArray found;
  findCandidates(faceHolder, line, pnt, perspective, found);
  for (int i = found.size() - 1; i >= 0; --i) {
    FaceVHLR* const face = faceAt(found, i);
    *askedToShow = false;
    if (!canObjectAffectLine(line, *face) || line.isVisibleAgainstFace(*face, pnt, perspective, askedToShow)) continue;
    if (!(isTestPoint && *askedToShow && passesOutlineInDepth(line, *face, perspective))) return true;
  }
  return false;
}

// An edge is cut where it is drawn, along its chords, but lies beside them: only where both are hidden it is.
bool isPieceHidden(HolderVHLR const& faceHolder, LineVHLR& line, bool perspective, bool* askedToShow) {
  XYZ pnt;
  auto const isHidden = [&] {
    return isHiddenByFaces(faceHolder, line, pnt, perspective, /*isTestPoint=*/true, askedToShow);
  };
  line.getTestPoint(pnt, line.m_start, line.m_end);
  return isHidden() && (!line.getDrawnTestPoint(pnt) || isHidden());
}

void markFillingAsCrossed(FaceVHLR* face) {
  if (face && face->hasFlag(FaceVHLR::FILLED)) face->setFlag(FaceVHLR::FILL_CROSSED);
}

// Whether one of the crossings, each a parameter of the piece with these points, is in front of all hiders.
bool isCrossingSeen(LineVHLR& line, Arr<double[3]> const& pnts, double const* crossings, int numCrossings,
                    Arr<HolderVHLR*> const& hiders, bool perspective) {
  if (hiders.empty()) return true;
  return std::any_of(crossings, crossings + numCrossings, [&](double t) {
    int const segment = std::clamp(int(t * (pnts.size() - 1)), 0, pnts.size() - 2);
    double const share = t * (pnts.size() - 1) - segment;
    XYZ const start(pnts[segment]), pnt = start + share * (XYZ(pnts[segment + 1]) - start);
    return std::none_of(hiders.begin(), hiders.end(), [&](HolderVHLR const* hider) {
      bool askedToShow;
      return hider->m_faceTree && isHiddenByFaces(*hider, line, pnt, perspective, /*isTestPoint=*/false, &askedToShow);
    });
  });
}

// Where the line passes through faces, in parameters of the piece.
void findFaceCrossings(LineVHLR& line, HolderVHLR const& faceHolder, Arr<HolderVHLR*> const& hiders, bool perspective,
                       Arr<double>& params) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, /*perspective=*/false);
  Arr<double[3]> drawnPnts = pnts;
  if (perspective) perspectiveDividePoints(drawnPnts);

  thread_local GFastArray found;
  for (int i = pnts.size() - 1; i > 0; --i) {
    GQuadTreeLine const query(/*owner=*/nullptr, drawnPnts[i - 1], drawnPnts[i], &line, i, pnts.size());
    if (!faceHolder.m_faceTree->find(query, found)) continue;
    Outline box;
    box.addPoint(drawnPnts[i - 1]);
    box.addPoint(drawnPnts[i]);
    for (int k = found.size() - 1; k >= 0; --k) {
      FaceVHLR* const face = faceAt(found, k);
      if (!box.intersects(face->m_viewBox)) continue;
      if ((line.m_flags ^ face->m_flags) & ObjectBaseVHLR::SPECIAL_LAYERS) continue;
      if (line.liesOnFace(*face)) continue;
      int const before = params.size();
      bool const crossesFilling = face->findCrossings(pnts[i - 1], pnts[i], i, pnts.size(), params);
      // A curve would be cut on its chords, short of the edges that end at it: what they bound together wouldn't close.
      if (!crossesFilling && line.getPointCount() > 2) params.resize(before);
      int const numNew = params.size() - before;
      if (numNew == 0 || !crossesFilling || !line.isVisible() || line.hasFlag(LineVHLR::HAS_OWNER_FACE)) continue;
      if (!isCrossingSeen(line, pnts, &params[before], numNew, hiders, perspective)) continue;
      markFillingAsCrossed(face);
      markFillingAsCrossed(line.m_ownerFace);
      markFillingAsCrossed(line.getNeighbourFace());
    }
  }
}

}

void hideLinesByHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, bool perspective, bool keep,
                            bool keepWhenFaceAsks, OwnerArr<LineVHLR>* givenLines) {
  OwnerArr<LineVHLR>& lines = givenLines ? *givenLines : lineHolder.m_lines;
  if (faceHolder.m_faces.empty() || lines.empty()) return;
  faceHolder.ensureFaceTree();

  OwnerArr<LineVHLR> before;
  before.swap(lines);
  for (int i = before.size() - 1; i >= 0; --i) {
    Owner<LineVHLR> line = std::move(before.slot(i));
    if (mayBeHidden(*line, faceHolder.m_box))
      hideLineByHolderFaces(lineHolder, faceHolder, std::move(line), lines, perspective, keep, keepWhenFaceAsks);
    else
      lines.append(std::move(line));
  }
  if (lineHolder.m_lines.empty()) lineHolder.releaseTrees();
}

// The pieces between the places where the line passes through faces. None: it passes through none.
static void cutAtFaces(LineVHLR& line, HolderVHLR const& faceHolder, Arr<HolderVHLR*> const& hiders, bool perspective,
                       OwnerArr<LineVHLR>& pieces) {
  Arr<double> params;
  findFaceCrossings(line, faceHolder, hiders, perspective, params);
  if (params.empty()) return;
  sortDoubleArr(params);
  removeNearDuplicateParams(params);
  makePieces(line, params, pieces, perspective, /*forceParametric=*/false, /*paramsArePieceLocal=*/true);
}

void hideLineByHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, Owner<LineVHLR> line,
                           OwnerArr<LineVHLR>& out, bool perspective, bool keep, bool keepWhenFaceAsks) {
  OwnerArr<LineVHLR> pieces;
  if (!s_dontCutAtFaces.isSet()) cutAtFaces(*line, faceHolder, /*hiders=*/{}, perspective, pieces);
  if (pieces.empty()) {
    (void)keepOrDropLinePiece(faceHolder, std::move(line), out, perspective, keep, keepWhenFaceAsks);
    return;
  }
  for (int i = pieces.size() - 1; i >= 0; --i) {
    LineVHLR* const piece = pieces[i];
    bool const stays =
        keepOrDropLinePiece(faceHolder, std::move(pieces.slot(i)), out, perspective, keep, keepWhenFaceAsks);
    if (stays && lineHolder.m_lineTree && line->isOccluding()) appendLineSegments(lineHolder, *piece, perspective);
  }
}

void cutLinesAtHolderFaces(HolderVHLR& lineHolder, HolderVHLR& faceHolder, Arr<HolderVHLR*> const& hiders,
                           bool perspective) {
  if (faceHolder.m_faces.empty() || lineHolder.m_lines.empty() || s_dontCutAtFaces.isSet()) return;
  faceHolder.ensureFaceTree();
  OwnerArr<LineVHLR> before;
  before.swap(lineHolder.m_lines);
  for (int i = 0; i < before.size(); ++i) {
    Owner<LineVHLR> line = std::move(before.slot(i));
    OwnerArr<LineVHLR> pieces;
    if (mayBeHidden(*line, faceHolder.m_box)) cutAtFaces(*line, faceHolder, hiders, perspective, pieces);
    if (pieces.empty()) lineHolder.m_lines.append(std::move(line));
    for (int k = 0; k < pieces.size(); ++k) {
      if (lineHolder.m_lineTree && line->isOccluding()) appendLineSegments(lineHolder, *pieces[k], perspective);
      lineHolder.m_lines.append(std::move(pieces.slot(k)));
    }
  }
}

bool keepOrDropLinePiece(HolderVHLR& faceHolder, Owner<LineVHLR> line, OwnerArr<LineVHLR>& out, bool perspective,
                         bool keep, bool keepWhenFaceAsks) {
  bool askedToShow;
  if (isPieceHidden(faceHolder, *line, perspective, &askedToShow)) {
    if (!line->isVisible() || !(keep || (askedToShow && keepWhenFaceAsks))) {
      line->release();
      return false;
    }
    line->setFlag(LineVHLR::DONE | LineVHLR::KEPT_HIDDEN);
  }
  out.append(std::move(line));
  return true;
}
