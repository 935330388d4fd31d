#include "solids/helix/CreateHelixSolid.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/helix/CheckHelixLoops.h"
#include "solids/helix/HelixFace.h"
#include "solids/revolve/CapEdges.h"
#include "solids/revolve/ProfilePosition.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateHelix";

namespace {

// Between its points an image counts as straight.
UV evaluateImage(Arr<UV> const& image, double share) {
  double const place = share * (image.size() - 1);
  int const i = std::min(static_cast<int>(place), image.size() - 2);
  double const rest = place - i;
  return image[i] * (1 - rest) + image[i + 1] * rest;
}

// The stretches of at most a turn into which the angle is cut. No surface goes round more than once.
struct HelixSegments {
  int numHalfTurns = 0;  // before the last segment
  double lastAngle = 0;

  explicit HelixSegments(double angle)
      : numHalfTurns(std::max(static_cast<int>(std::floor(angle / PI)) - 1, 0)), lastAngle(angle - numHalfTurns * PI) {}
  int size() const { return numHalfTurns + 1; }
  bool isLast(int segment) const { return segment == numHalfTurns; }
};

// One side face with its loop in the making. Behind the edge towards the start of the helix come the edge that the start of the
// curve sweeps, the edge towards the end, and that of the curve's end.
struct HelixSide {
  HelixFace made;
  Edge* entryEdge = nullptr;
  Edge* afterExit = nullptr;  // the edge before which that towards the next segment stands
};

// A curve of the profile, at angle 0, and its faces segment by segment.
struct HelixStrip {
  CapEdges caps;
  Arr<HelixSide> sides;
};

class HelixSolidBuilder {
 public:
  HelixSolidBuilder(OwnerArr<CurveLoop> const& loops, HelixMotion const& motion, Geometry* geometry, int faceKey,
                    int edgeKey, SolidStyles const& styles, bool isExact)
      : m_loops(loops),
        m_motion(motion),
        m_segments(motion.getAngle()),
        m_geom(geometry),
        m_faceKey(faceKey),
        m_edgeKey(edgeKey),
        m_styles(styles),
        m_isExact(isExact) {}

  Err build();

 private:
  Err addCaps();
  Err countSplinePnts();
  Err addStrips(Arr<CapEdges> const& loop);
  Err addStrip(Arr<HelixStrip>& strips, int i);
  Err addSide(HelixStrip& strip, int segment);
  Err addEdgeTowardsStart(HelixStrip& strip, int segment);
  Err finishAtEndCap(HelixStrip const& strip, HelixSide const& side);
  Err sewTwoHelixSurfaces(HelixStrip& before, HelixStrip& after, int segment);

  bool isOnAxis(GCurve const& curve) const;
  double getAngle(int segment) const { return m_motion.m_startAngle + segment * PI; }

  OwnerArr<CurveLoop> const& m_loops;
  HelixMotion const& m_motion;
  HelixSegments m_segments;
  Geometry* m_geom;
  int m_faceKey, m_edgeKey;
  SolidStyles m_styles;
  bool m_isExact;
  int m_numSplinePnts[2] = {0, 0};  // of half turns, and of the last segment
  Face* m_caps[2] = {nullptr, nullptr};
};

Err HelixSolidBuilder::build() {
  if (Err const err = addCaps()) return err;
  Arr<Arr<CapEdges>> loops;
  if (!pairCapEdges(m_loops, m_caps[0], m_caps[1], &loops))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createHelixSolid");
  Trf turn;
  if (turn.setToRotationAtPoint(m_motion.getAngle(), m_motion.m_frame.m_z, m_motion.m_frame.m_origin) ||
      m_caps[1]->transformIsolatedFace(turn))
    return ERR_TOPOLOGY;
  Geometry::flipFaceAndEdgeLoops(m_caps[1]);
  if (!m_isExact)
    if (Err const err = countSplinePnts()) return err;
  for (Arr<CapEdges> const& loop : loops)
    if (Err const err = addStrips(loop)) return err;
  m_caps[1]->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

// Both with the profile as it stands at the start. The end cap later takes its outline from the side faces.
Err HelixSolidBuilder::addCaps() {
  Trf placement;
  if (m_motion.findPlacement(m_motion.m_startAngle, &placement)) return ERR_FAILURE;
  OwnerArr<CurveLoop> placed;
  for (int i = 0; i < m_loops.size(); ++i) {
    placed.append(m_loops[i]->transformLoop(placement));
    if (!placed[i]) return ERR_FAILURE;
  }
  XYZ x;
  placement.transformVector(m_motion.m_frame.m_x, x);
  Plane const plane(x, m_motion.m_frame.m_z, m_motion.m_frame.m_origin);
  for (int end : {0, 1}) {
    FaceHist const hist(end == 0 ? ExtrusionEnd0 : ExtrusionEnd1, m_faceKey, m_faceKey);
    m_caps[end] = m_geom->addFace(placed, plane, &hist, m_edgeKey, /*edgeKey3=*/end);
    if (!m_caps[end]) return end == 0 ? ERR_FAILURE : ERR_TOPOLOGY;
    m_styles.apply(m_caps[end]);
  }
  return ERR_SUCCESS;
}

// All splines of one length have as many points as the outermost needs.
Err HelixSolidBuilder::countSplinePnts() {
  double const tol = m_geom->getVertexTol() / 2, radius = getMaxHelixProfileRadius(m_loops, m_motion);
  GHermiteSpline spline;
  if (spline.approximateHelix(radius, m_motion.m_rise, 0, m_segments.lastAngle, tol)) return ERR_TOPOLOGY;
  m_numSplinePnts[1] = spline.getNumParams();
  if (m_segments.numHalfTurns == 0) return ERR_SUCCESS;
  if (spline.approximateHelix(radius, m_motion.m_rise, 0, PI, tol)) return ERR_TOPOLOGY;
  m_numSplinePnts[0] = spline.getNumParams();
  return ERR_SUCCESS;
}

bool HelixSolidBuilder::isOnAxis(GCurve const& curve) const {
  auto const* const line = dynamic_cast<GLine const*>(&curve);
  return line && vecsAreParallel(line->getVec(), m_motion.m_frame.m_z) != 0 &&
         line->pntLineDist(m_motion.m_frame.m_origin) <= DOUBLE_EPS;
}

Err HelixSolidBuilder::addStrips(Arr<CapEdges> const& loop) {
  Arr<HelixStrip> strips;
  for (CapEdges const& caps : loop) {
    m_styles.apply(caps.startEdge);
    m_styles.apply(caps.endEdge);
    if (isOnAxis(*caps.curve)) {
      joinCapEdgesOnAxis(m_geom, caps.startEdge, m_caps[1], caps.endEdge);
    } else {
      strips.extend().caps = caps;
    }
  }
  for (int i = 0; i < strips.size(); ++i)
    if (Err const err = addStrip(strips, i)) return err;
  for (HelixStrip const& strip : strips)
    for (HelixSide const& side : strip.sides) side.made.face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

Err HelixSolidBuilder::addStrip(Arr<HelixStrip>& strips, int i) {
  HelixStrip& strip = strips[i];
  auto const startsOnAxis = [this](HelixStrip const& s) {
    return std::fabs(getHelixRadiusAtStartOrEndOfCurve(*s.caps.curve, m_motion, 0)) <= DOUBLE_EPS;
  };
  for (int segment = 0; segment < m_segments.size(); ++segment) {
    if (addSide(strip, segment)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createHelixSolid");
    bool const sewsBefore = i > 0 && !startsOnAxis(strip);
    bool const sewsFirst = i + 1 == strips.size() && !startsOnAxis(strips[0]);
    if ((sewsBefore && sewTwoHelixSurfaces(strips[i - 1], strip, segment)) ||
        (sewsFirst && sewTwoHelixSurfaces(strip, strips[0], segment)))
      return A_FAIL(ERR_FAILURE, 5, "sewTwoHelixSurfaces failed.");
  }
  return ERR_SUCCESS;
}

Err HelixSolidBuilder::addSide(HelixStrip& strip, int segment) {
  bool const isLast = m_segments.isLast(segment);
  double const end = isLast ? m_motion.m_endAngle : getAngle(segment + 1);
  HelixSide& side = strip.sides.extend();
  side.made = createUnboundedHelixFace(*strip.caps.curve, m_motion, getAngle(segment), end, m_numSplinePnts[isLast],
                                       m_geom, segment, m_styles, m_isExact);
  if (!side.made.face) return ERR_FAILURE;
  if (Err const err = addEdgeTowardsStart(strip, segment)) return err;
  return isLast ? finishAtEndCap(strip, side) : ERR_SUCCESS;
}

Err HelixSolidBuilder::addEdgeTowardsStart(HelixStrip& strip, int segment) {
  HelixSide& side = strip.sides[segment];
  SweptBlendSurfUVData const& images = side.made.images;
  Edge* edge = strip.caps.startEdge;
  if (segment == 0) {
    edge->setFace(1, side.made.face);
  } else {
    HelixSide const& before = strip.sides[segment - 1];
    EdgeHist const hist(CurveProjection, strip.caps.curve->getTag(), segment, m_edgeKey);
    edge = new Edge(m_geom, &hist, before.made.face, side.made.face, /*flip=*/false, /*is3DArc=*/false);
    edge->setEdgePnts(Arr<EdgePnt>(images.m_profileUVs[0].size()), /*updateEnvelopes=*/false);
    edge->set3DArc(images.m_profileIsArc[0]);
    if (!writeImage(edge, 0, before.made.images.m_profileUVs[1])) return ERR_FAILURE;
    edge->insertBefore(before.afterExit, before.made.face, /*updateEnvelopes=*/false);
    m_styles.apply(edge);
  }
  if (!writeImage(edge, 1, images.m_profileUVs[0])) return ERR_FAILURE;
  side.made.face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false)->append(edge, /*updateEnvelopes=*/false);
  side.entryEdge = side.afterExit = edge;
  return ERR_SUCCESS;
}

// The end cap gets the outline that the side faces have there.
Err HelixSolidBuilder::finishAtEndCap(HelixStrip const& strip, HelixSide const& side) {
  Edge* const edge = strip.caps.endEdge;
  edge->setFace(1, side.made.face);
  if (!writeImage(edge, 1, side.made.images.m_profileUVs[1])) return ERR_FAILURE;
  for (int i = 0; i < edge->numPnts(); ++i) {
    XYZ xyz;
    UV onCap;
    side.made.face->evaluate(edge->getPnt(i)[1], xyz);
    if (m_caps[1]->projectPntToSurf(xyz, onCap)) return ERR_FAILURE;
    edge->getPnt(i).set(0, onCap);
  }
  edge->insertAfter(side.entryEdge, side.made.face, /*updateEnvelopes=*/false);
  return ERR_SUCCESS;
}

// Adds the edge that the common vertex of two curves sweeps, from the end of the segment back to its start.
Err HelixSolidBuilder::sewTwoHelixSurfaces(HelixStrip& before, HelixStrip& after, int segment) {
  HelixSide &sideBefore = before.sides[segment], &sideAfter = after.sides[segment];
  Arr<UV> const& imageBefore = sideBefore.made.images.m_sideUVs[1];
  Arr<UV> const& imageAfter = sideAfter.made.images.m_sideUVs[0];
  double const radius = getHelixRadiusAtStartOrEndOfCurve(*after.caps.curve, m_motion, 0);
  int numPnts = 0;
  if (Err const err = getNumTessPntsFromDeriv2Bnd(m_geom->getTessTol(), radius,
                                                  m_segments.isLast(segment) ? m_segments.lastAngle : PI, &numPnts))
    return err;
  numPnts = std::max({numPnts, 3, imageBefore.size(), imageAfter.size()});

  Arr<EdgePnt> pnts;
  for (int i = 0; i < numPnts; ++i) {
    double const share = 1 - double(i) / (numPnts - 1);
    pnts.append(EdgePnt(evaluateImage(imageBefore, share), evaluateImage(imageAfter, share)));
  }
  EdgeHist const hist(SweptEdge, after.caps.curve->getTag(), segment, m_edgeKey);
  auto* const edge =
      new Edge(m_geom, &hist, sideBefore.made.face, sideAfter.made.face, /*flip=*/false, /*is3DArc=*/false);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->insertBefore(sideBefore.entryEdge, sideBefore.made.face, /*updateEnvelopes=*/false);
  edge->insertAfter(sideAfter.entryEdge, sideAfter.made.face, /*updateEnvelopes=*/false);
  m_styles.apply(edge);
  sideBefore.afterExit = edge;
  return ERR_SUCCESS;
}

}

// Whether corners leave the half-plane of x and z by a trace.
static bool isRounded(OwnerArr<CurveLoop> const& loops, Frame const& frame) {
  for (int i = 0; i < loops.size(); ++i) {
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      XYZ corner;
      curve->getEnd(0, corner);
      XYZ const fromOrigin = corner - frame.m_origin;
      if (std::fabs(vecDot(fromOrigin, frame.m_y)) > DOUBLE_EPS || vecDot(fromOrigin, frame.m_x) < -DOUBLE_EPS)
        return true;
    }
  }
  return false;
}

Err createHelixSolid(GCylindricalHelix const* helix, OwnerArr<CurveLoop> const& loops, Geometry* geometry, int faceKey,
                     int edgeKey, ElementId gStyleId, ElementId renderStyleId) {
  if (!helix || !helix->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid helix in createHelixSolid");
  XYZ x, axis, base;
  helix->getVecs(x, /*y=*/nullptr, axis, base);
  double height = 0;
  if (helix->computeHeight(&height)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid helix height in createHelixSolid");
  if (!(helix->getRise() > DOUBLE_EPS)) height = -height;
  return createHelixSolid(base, x, axis, loops, helix->getEndParam(0), helix->getEndParam(1), height, geometry, faceKey,
                          edgeKey, gStyleId, renderStyleId, /*bUseExactHelix=*/true);
}

Err createHelixSolid(double const* origin, double const* xDir, double const* axis, OwnerArr<CurveLoop> const& loops,
                     double startAngle, double endAngle, double height, Geometry* geometry, int faceKey, int edgeKey,
                     ElementId gStyleId, ElementId renderStyleId, bool bUseExactHelix) {
  if (!origin || !xDir || !axis || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createHelixSolid.");
  HelixMotion motion;
  motion.m_startAngle = std::min(startAngle, endAngle);
  motion.m_endAngle = std::max(startAngle, endAngle);
  if (!(motion.getAngle() > DOUBLE_EPS) || !std::isfinite(motion.getAngle()) || !std::isfinite(height))
    return ERR_BAD_ARGUMENTS;
  motion.m_rise = height / motion.getAngle();
  if (Err const err = checkHelixLoops(loops, origin, xDir, axis, geometry, bUseExactHelix)) return err;
  XYZ y;
  vecCross(axis, xDir, y);
  motion.m_frame = Frame(origin, xDir, y, axis);
  // Ends on the axis don't rise, while those of exact profiles that lie a hair beside it do.
  if (isRounded(loops, motion.m_frame)) motion.m_axisTol = geometry->getVertexTol();
  OwnerArr<CurveLoop> const profile = putLineEndsOnAxis(loops, motion.m_frame, motion.m_axisTol);
  return HelixSolidBuilder(profile, motion, geometry, faceKey, edgeKey, {gStyleId, renderStyleId}, bUseExactHelix)
      .build();
}
