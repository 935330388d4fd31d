/*
 * Cuts lines at given parameters, in one of two ways. makePieces either clones the line and
 * narrows the range of each clone, or passes on to splitAtParams, which splits the geometry itself
 * and goes on cutting what is left. Parameters can count over the whole line or over the points of
 * its visible range; mapPieceParamsToLine turns the second kind into the first. Each cut is
 * measured from the one before, so the parameters must rise.
 */
#include "VHLR/quadtree/lines/SplitLines.h"

#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// Calls visit(start, end) for each piece between the cuts, in parameters of the whole line.
template <class Visit>
static void visitPieces(LineVHLR const& line, Arr<double> const& params, bool paramsArePieceLocal, Visit visit) {
  Arr<double> cuts = params;
  if (paramsArePieceLocal) mapPieceParamsToLine(line, params, cuts);
  cuts.append(line.m_end);
  double start = line.m_start;
  for (double const end : cuts) {
    // Drops cuts that lie before the start or repeat the last one. A line from 0.2 to 0.8 with
    // cuts at 0.1, 0.5 and 0.5 gives the pieces 0.2 to 0.5 and 0.5 to 0.8.
    if (!(end - start > DOUBLE_EPS)) continue;
    visit(start, end);
    start = end;
  }
}

void makePieces(LineVHLR const& line, Arr<double> const& params, OwnerArr<LineVHLR>& pieces, bool perspective,
                bool forceParametric, bool paramsArePieceLocal) {
  if (line.hasFlag(LineVHLR::ENGINE_MADE) && !forceParametric) {
    splitAtParams(line, params, pieces, perspective, /*computeBoxes=*/true);
    return;
  }
  // The array may already hold pieces of other lines, so the first one of this line has to be
  // remembered.
  int const first = pieces.size();
  visitPieces(line, params, paramsArePieceLocal, [&](double start, double end) {
    Owner<LineVHLR> piece = line.clone();
    piece->m_start = start;
    piece->m_end = end;
    updateLineViewBox(*piece, perspective);
    // Inner cuts are no ends of the line. Only the outermost pieces get these flags back below,
    // and only if the line had them.
    piece->setFlag(LineVHLR::STARTS_LINE | LineVHLR::ENDS_LINE, false);
    pieces.append(std::move(piece));
  });
  if (pieces.size() == first) return;
  pieces[first]->setFlag(LineVHLR::STARTS_LINE, line.hasFlag(LineVHLR::STARTS_LINE));
  pieces[pieces.size() - 1]->setFlag(LineVHLR::ENDS_LINE, line.hasFlag(LineVHLR::ENDS_LINE));
}

bool splitAtPlaneCrossings(LineVHLR const& line, double const planePnt[3], double const planeNormal[3],
                           bool perspective, OwnerArr<LineVHLR>& pieces) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, /*perspective=*/false);  // planes and parameters are those of space, not of the picture
  Arr<double> params;
  findPlaneCrossings(pnts, planePnt, planeNormal, params);
  if (params.empty()) return false;
  std::sort(params.begin(), params.end());
  makePieces(line, params, pieces, perspective, /*forceParametric=*/false, /*paramsArePieceLocal=*/true);
  return true;
}

void pieceTestPoints(LineVHLR const& line, Arr<double> const& params, Arr<double[3]>& pnts, bool paramsArePieceLocal) {
  Trf const trf = line.getViewTrf();
  visitPieces(line, params, paramsArePieceLocal, [&](double start, double end) {
    double(&pnt)[3] = pnts.extend();
    line.evaluate((end + start) / 2, pnt);
    trf.transformPoint(pnt);
  });
}

// Each round splits the rest in two, keeps the part nearer to the line's start and goes on with
// the other. A cut that is skipped or fails leaves rest and restStart as they were, so the next
// one is still measured correctly. At least one piece comes out, as the last rest is always
// appended.
void splitAtParams(LineVHLR const& line, Arr<double> const& params, OwnerArr<LineVHLR>& pieces, bool perspective,
                   bool computeBoxes, Arr<double>* starts) {
  constexpr double LAST_PARAM = 0.999999999;
  int const numPnts = line.getPolyLinePointCount();
  Owner<LineVHLR> rest = line.clone();
  bool isRestReversed = false;
  double restStart = 0;
  for (double const t : params) {
    if (!(t - restStart > DOUBLE_EPS)) continue;
    // Maps t from the whole line to the rest. After a cut at 0.25, t = 0.5 becomes 0.25 / 0.75 =
    // 1/3. Polylines count by point index, so they need the number of points left.
    double local = numPnts < 1 ? (t - restStart) / (1 - restStart)
                               : mapIndexParam(numPnts, t, restStart, rest->getPolyLinePointCount());
    // A reversed rest runs from the line's end backwards. Its parameter is mirrored, and its
    // second part is then the finished piece and its first part the new rest.
    if (isRestReversed) local = 1 - local;
    if (!(local >= DOUBLE_EPS && local <= LAST_PARAM)) continue;

    Owner<LineVHLR> parts[2];
    bool isSecondReversed = false;
    if (splitAndRefresh(*rest, local, parts[0], parts[1], isSecondReversed, perspective, computeBoxes)) continue;
    if (starts) starts->append(restStart);
    pieces.append(std::move(parts[isRestReversed ? 1 : 0]));
    rest = std::move(parts[isRestReversed ? 0 : 1]);
    isRestReversed = isSecondReversed;
    restStart = t;
  }
  if (starts) starts->append(restStart);
  pieces.append(std::move(rest));
}

Err splitAndRefresh(LineVHLR& line, double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed,
                    bool perspective, bool computeBoxes) {
  if (Err const err = line.splitAt(t, first, second, reversed)) return err;
  if (computeBoxes) {
    updateLineViewBox(*first, perspective);
    updateLineViewBox(*second, perspective);
  }
  return ERR_SUCCESS;
}

void splitEdgeAtParams(Edge* edge, Geometry* geom, Arr<double> const& params, Arr<Edge*>& pieces) {
  double restStart = 0;
  for (double const t : params) {
    if (!(t - restStart >= DOUBLE_EPS)) continue;
    // After a cut at 0.2, t = 0.6 lies at 0.4 / 0.8 = 0.5 of the remaining edge.
    double const local = (t - restStart) / (1 - restStart);
    EdgePnt pnt;
    (void)edge->evalUV(local, &pnt);
    Edge* parts[2];
    if (edge->split(local, pnt, geom, &parts[0], &parts[1], /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                    /*hist1=*/nullptr, /*hist2=*/nullptr)) {
      A_WARN(8, "Could not split the edge.");
      continue;
    }
    for (Edge* part : parts) part->assignGInfo(*edge);
    pieces.append(parts[0]);
    edge = parts[1];
    restStart = t;
  }
  pieces.append(edge);
}

// The m points are the cut itself and the vertices after it. With n = 5 and tStart = 0.375 the cut
// is at place 1.5, which leaves m = 4. Then t = 0.75, place 3, gives (3 - 1) / 3 = 2/3. In the
// segment of the cut, t = 0.4375, place 1.75, is half of what remains there: 0.5 / 3 = 1/6.
double mapIndexParam(int n, double t, double tStart, int m) {
  A_REQUIRE(n != 1 && m != 1, t);
  double const place = (n - 1) * t, start = (n - 1) * tStart;
  int const segment = int(place), startSegment = int(start);
  double const fraction = place - segment, startFraction = start - startSegment;
  if (segment == startSegment) return (fraction - startFraction) / (1 - startFraction) / (m - 1);
  return (segment - startSegment + fraction) / (m - 1);
}

// For a line of 4 segments and a piece from place 0.5 to 2.5, the piece has 3 segments: a half, a
// whole and a half one. Parameter 1/6 is the middle of the first: (0.5 + 0.5 * 0.5) / 4 = 0.1875.
void mapPieceParamsToLine(LineVHLR const& line, Arr<double> const& params, Arr<double>& out) {
  Arr<double[3]> pnts;
  LineRange const range = getPointsInRange(line, pnts, line.m_start, line.m_end);
  int const numSegments = pnts.size() - 1, numLineSegments = line.getPointCount() - 1;
  Arr<double> mapped;
  for (double const param : params) {
    int segment = int(numSegments * param);
    double fraction = numSegments * param - segment;
    // Parameter 1 would fall into a segment past the last, so it becomes the end of the last one.
    if (segment == numSegments) {
      segment = numSegments - 1;
      fraction = 1;
    }
    // The first and the last segment of the piece are parts of their segments of the line.
    if (segment == 0) {
      double const end = numSegments == 1 ? range.f1 : 1;
      mapped.append((range.i0 + range.f0 + fraction * (end - range.f0)) / numLineSegments);
    } else if (segment == numSegments - 1) {
      mapped.append((range.i1 + fraction * range.f1) / numLineSegments);
    } else {
      mapped.append((range.i0 + segment + fraction) / numLineSegments);
    }
  }
  // Assigned only at the end, so out may be the same array as params.
  out = std::move(mapped);
}

void updateLineViewBox(LineVHLR& line, bool perspective) {
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, perspective);
  A_REQUIRE(pnts.size() >= 2);
  line.m_viewBox.makeEmpty();
  for (double const* pnt : pnts) line.m_viewBox.addPoint(pnt);
  // The margin gives a box some thickness even when the line is horizontal or vertical in the
  // view.
  line.m_viewBox.addMargin(getDefaultVertexEps());
}
