#include <algorithm>

#include "VHLR/clipping/GNodeClipper.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GText.h"
#include "pictor/nodes/GPolyMesh.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GNodeClipper";

// By kind

NodeClipStatus GNodeClipper::clipGNode(GNode* node, Arr<GNode*>* out) {
  if (auto* const line = dynamic_cast<GLine*>(node)) return clipGLine(line, out);
  if (auto* const polyLine = dynamic_cast<GPolyLine*>(node)) return clipGPolyLine(polyLine, out);
  if (auto* const geom = dynamic_cast<Geometry*>(node)) return clipGeometry(geom, out, /*sections=*/nullptr);
  if (auto* const mesh = dynamic_cast<GPolyMesh*>(node)) return clipGPolyMesh(mesh, out, /*sections=*/nullptr);
  if (auto* const polyCurve = dynamic_cast<GPolyCurve*>(node)) return clipGPolyCurve(polyCurve, out);
  if (auto* const curve = dynamic_cast<GCurve*>(node)) return clipGCurve(curve, out);
  if (auto* const text = dynamic_cast<GText*>(node)) return clipGText(text);
  if (auto* const richText = dynamic_cast<GRichText*>(node)) return clipGRichText(richText);
  if (auto* const bitmap = dynamic_cast<GBitmap*>(node)) return clipGBitmap(bitmap);
  if (auto* const cloud = dynamic_cast<GPointCloud*>(node)) return clipGPointCloud(cloud);
  return A_FAIL(NodeClipInside, 8, "Invalid type of GNode in the clipping routing.");
}

NodeClipStatus GNodeClipper::clipGNode(GNode* node, Arr<GNode*>* out, double const* pnt, double const* normal) {
  if (dynamic_cast<Geometry*>(node) || dynamic_cast<GPolyMesh*>(node))
    return A_FAIL(NodeClipInside, 8, "Not implemented now.");
  if (auto* const curve = dynamic_cast<GCurve*>(node); curve && !dynamic_cast<GLine*>(curve))
    return clipGCurve(curve, out, pnt, normal);
  if (auto* const cloud = dynamic_cast<GPointCloud*>(node)) {
    Outline box, kept;
    return cloud->getOutline(&box) ? clipOutline(box, &kept, pnt, normal) : NodeClipOutside;
  }
  return GNodeClipper(pnt, normal, m_strictTextClipping).clipGNode(node, out);
}

NodeClipStatus GNodeClipper::clipGNode(GNode* node, Arr<GNode*>* out, Arr<Face*>* sections) {
  sections->clear();
  if (auto* const geom = dynamic_cast<Geometry*>(node)) return clipGeometry(geom, out, sections);
  if (auto* const mesh = dynamic_cast<GPolyMesh*>(node)) return clipGPolyMesh(mesh, out, sections);
  return clipGNode(node, out);
}

// Curves

NodeClipStatus GNodeClipper::clipGLine(GLine const* line, Arr<GNode*>* out) {
  XYZ start, end;
  line->getEnds(start, end);
  NodeClipStatus const result = clipLine(start, end, nullptr, nullptr, nullptr, nullptr);
  if (result != NodeClipClipped) return result;
  Owner<GLine> kept = line->copy();
  kept->assignGInfo(*line);
  if (kept->setEnds(start, end) || kept->isDegenerate(DOUBLE_EPS)) return NodeClipOutside;
  out->append(kept.release());
  return result;
}

// Nothing when the piece is too short.
static void appendPiece(GCurve const& curve, double start, double end, Arr<GNode*>& out) {
  Owner<GCurve> piece = curve.copy();
  piece->assignGInfo(curve);
  piece->boundCurve(start, end);
  if (!piece->isDegenerate(DOUBLE_EPS)) out.append(piece.release());
}

NodeClipStatus GNodeClipper::clipGCurve(GCurve const* curve, Arr<GNode*>* out, double const planePnt[3],
                                        double const planeNormal[3]) {
  auto clipAt = [&](double param) {
    XYZ pnt;
    curve->evaluate(/*normalized=*/false, param, pnt);
    return clipPoint(pnt, planePnt, planeNormal);
  };

  Plane const plane(planeNormal, planePnt);
  Arr<double> params;
  Err err = ERR_SUCCESS;
  CompareSetResult const crossings = intersectSurfWithCurve(&plane, curve, /*bounded=*/true, /*normalized=*/false,
                                                            /*uvs=*/nullptr, &params, /*pnts=*/nullptr, &err);
  if (err || crossings == CSR_FAILURE)
    return A_FAIL(NodeClipInside, 8, "Error was found in intersectSurfWithCurve routing.");
  if (crossings == CSR_WHOLE_A) return NodeClipInside;
  double range[2];
  bool const hasRange = curve->getGeomParamRange(range) == ERR_SUCCESS;
  if (crossings == CSR_DISJOINT)
    return hasRange ? clipAt((range[0] + range[1]) / 2) : A_FAIL(NodeClipInside, 8, "not expected");
  if (!hasRange) return A_FAIL(NodeClipInside, 8, "Invalid unbounded GCurve in clipping routing.");

  int const numOld = out->size();
  if (params.size() == 1) {
    bool const startsOutside = clipAt(range[0]) == NodeClipOutside, endsOutside = clipAt(range[1]) == NodeClipOutside;
    if (startsOutside && endsOutside) return NodeClipOutside;
    if (startsOutside && params[0] - DOUBLE_EPS > range[0]) {
      range[0] = params[0];
    } else if (endsOutside && range[1] > params[0] + DOUBLE_EPS) {
      range[1] = params[0];
    }
    if (range[1] > range[0] + DOUBLE_EPS) appendPiece(*curve, range[0], range[1], *out);
  } else {
    params.append(range[0]);
    params.append(range[1]);
    std::sort(params.begin(), params.end());
    for (int i = 1; i < params.size(); ++i)
      if (clipAt((params[i - 1] + params[i]) / 2) != NodeClipOutside)
        appendPiece(*curve, params[i - 1], params[i], *out);
  }
  return out->size() > numOld ? NodeClipClipped : NodeClipOutside;
}

NodeClipStatus GNodeClipper::clipGCurve(GCurve* curve, Arr<GNode*>* out) {
  Arr<GNode*> kept;
  kept.append(curve);
  NodeClipStatus const result = clipByActivePlanes([&](auto const& pnt, auto const& normal) {
    Arr<GNode*> next;
    NodeClipStatus status = NodeClipInside;
    for (GNode* piece : kept) {
      NodeClipStatus const pieceStatus = clipGCurve(static_cast<GCurve*>(piece), &next, pnt, normal);
      if (pieceStatus == NodeClipInside) {
        next.append(piece);
        continue;
      }
      if (piece != curve) delete piece;
      if (pieceStatus == NodeClipClipped) status = NodeClipClipped;
    }
    kept.swap(next);
    return kept.empty() ? NodeClipOutside : status;
  });
  out->appendAll(kept);
  return result;
}

NodeClipStatus GNodeClipper::clipGPolyCurve(GPolyCurve const* polyCurve, Arr<GNode*>* out) {
  Arr<GNode*> loop;
  for (int i = 0; i < polyCurve->getNumCurves(); ++i) loop.append(polyCurve->getCurve(i)->copy().release());
  NodeClipStatus const result = clipGNodeLoop(loop, /*open=*/false);
  if (result == NodeClipClipped) {
    out->appendAll(loop);
  } else {
    for (GNode* node : loop) delete node;
  }
  return result;
}

NodeClipStatus GNodeClipper::clipGPolyLine(GPolyLine const* polyLine, Arr<GNode*>* out) {
  Arr<Arr<double[3]>> pieces;
  NodeClipStatus const result = polyLine->m_filled
                                    ? clipPolygon(*this, polyLine->getCoords(), pieces.extend())
                                    : clipPolyLine(polyLine->getCoords(), nullptr, &pieces, nullptr, nullptr, nullptr);
  if (result != NodeClipClipped) return result;
  for (int i = pieces.size() - 1; i >= 0; --i) {
    if (pieces[i].size() < 2) {
      A_WARN(8, "Invalid polyline after clipping");
      continue;
    }
    Owner<GPolyLine> piece = polyLine->copy();
    piece->assignGInfo(*polyLine);
    piece->setCoord(pieces[i]);
    out->append(piece.release());
  }
  return result;
}

// Loops

static void closeGaps(Arr<GNode*>& loop) {
  Arr<GNode*> closed;
  for (int i = 0; i < loop.size(); ++i) {
    closed.append(loop[i]);
    XYZ start, end, nextStart, nextEnd;
    if (!GNodeClipper::getGNodeEndPoints(loop[i], start, end) ||
        !GNodeClipper::getGNodeEndPoints(loop[(i + 1) % loop.size()], nextStart, nextEnd) ||
        almostEqual(end, nextStart))
      continue;
    auto* const line = new GLine(end, nextStart);
    line->setVisibleType(VT_HIDDEN);
    closed.append(line);
  }
  loop.swap(closed);
}

NodeClipStatus GNodeClipper::clipGNodeLoop(Arr<GNode*>& loop, bool open, double const* pnt, double const* normal) {
  Arr<GNode*> kept;
  bool isClipped = false;
  for (GNode* node : loop) {
    Arr<GNode*> pieces;
    if (clipGNode(node, &pieces, pnt, normal) == NodeClipInside) {
      kept.append(node);
      continue;
    }
    isClipped = true;
    // Those of a polyline come last first, but the loop must run on.
    if (dynamic_cast<GPolyLine*>(node)) std::reverse(pieces.begin(), pieces.end());
    kept.appendAll(pieces);
    delete node;
  }
  loop.swap(kept);
  if (loop.empty()) return NodeClipOutside;
  if (!isClipped) return NodeClipInside;
  if (!open) closeGaps(loop);
  return NodeClipClipped;
}

NodeClipStatus GNodeClipper::clipGNodeLoop(Arr<GNode*>& loop, bool open) {
  NodeClipStatus result = NodeClipInside;
  for (int i = 0; i < m_clipStatus.size(); ++i) {
    if (!m_clipStatus[i]) continue;
    NodeClipStatus const status = clipGNodeLoop(loop, open, m_clipPlanes[2 * i], m_clipPlanes[2 * i + 1]);
    if (status == NodeClipOutside) return status;
    if (status == NodeClipClipped) result = status;
  }
  return loop.empty() ? NodeClipOutside : result;
}

NodeClipStatus GNodeClipper::clipGNodeLoop(Arr<GNode*>& loop, bool open, Arr<Arr<GNode*>>* loops) {
  NodeClipStatus const result = clipGNodeLoop(loop, open);
  if (result == NodeClipClipped) loops->extend().swap(loop);
  return result;
}

// Texts and what else is kept or dropped as a whole

static NodeClipStatus clipPoints(GNodeClipper& clipper, double const (*pnts)[3], int count) {
  bool const areInside =
      std::all_of(pnts, pnts + count, [&](auto const& pnt) { return clipper.clipPoint(pnt) == NodeClipInside; });
  return areInside ? NodeClipInside : NodeClipOutside;
}

NodeClipStatus GNodeClipper::clipGText(GText const* text) {
  if (!text) return A_FAIL(NodeClipOutside, 8, "missing GText");
  double pnts[4][3];
  m_strictTextClipping ? text->getTextBoundingPoints(pnts) : text->getCenterPoint(pnts[0]);
  return clipPoints(*this, pnts, m_strictTextClipping ? 4 : 1);
}

NodeClipStatus GNodeClipper::clipGRichText(GRichText const* text) {
  if (!text) return A_FAIL(NodeClipOutside, 8, "missing GText");
  double pnts[4][3];
  m_strictTextClipping ? text->getBBoxVertices(pnts) : text->getCenter(pnts[0]);
  return clipPoints(*this, pnts, m_strictTextClipping ? 4 : 1);
}

NodeClipStatus GNodeClipper::clipGBitmap(GBitmap const* bitmap) {
  XYZ anchor;
  bitmap->getCoord(anchor);
  return clipPoint(anchor);
}

NodeClipStatus GNodeClipper::clipGPointCloud(GPointCloud const* cloud) {
  Outline box, kept;
  return cloud->getOutline(&box) && clipOutline(box, &kept) == NodeClipInside ? NodeClipInside : NodeClipOutside;
}
