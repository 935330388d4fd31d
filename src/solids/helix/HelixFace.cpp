#include "solids/helix/HelixFace.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/sweptSurfaces/CreateSweptSurface.h"
#include "solids/transports/FrenetTransport.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateHelix";

namespace {

// A surface with the images of its boundary.
struct HelixSurface {
  Owner<Surface> surface;
  bool isFlipped = false;
  SweptBlendSurfUVData images;

  // The corners by the angle's end, then by the curve's.
  void setStraightImages(UV const (&corners)[2][2]) {
    for (int i : {0, 1}) {
      for (int j : {0, 1}) {
        images.m_profileUVs[i].append(corners[i][j]);
        images.m_sideUVs[i].append(corners[j][i]);
      }
    }
  }
};

class HelixSurfaceMaker {
 public:
  HelixMotion const& m_motion;
  double m_from, m_to;  // angles
  int m_nPoints;        // 0: exact
  TessEpsCntrl const& m_tols;

  HelixSurface sweepCurve(GCurve const& curve) const;
  HelixSurface sweepLine(GLine const& line) const;

 private:
  HelixSurface makeCylinder(double radius, double startHeight, double endHeight) const;
  Owner<GCurve> makeHelix(double radius, double height) const;
};

// From its place at the first angle it travels along a helix about the same axis. An end on the axis would travel too, along
// the axis, where no neighbour follows it.
HelixSurface HelixSurfaceMaker::sweepCurve(GCurve const& curve) const {
  Owner<GCylindricalHelix> const path =
      GCylindricalHelix::create(1, m_from, m_to, /*heightOffset=*/0, m_motion.m_rise, m_motion.getFrameTrf());
  if (!path) return A_FAIL(HelixSurface(), 8, "Invalid path helix");
  bool endsOnAxis = false;
  for (int end : {0, 1}) endsOnAxis |= getHelixRadiusAtStartOrEndOfCurve(curve, m_motion, end) <= m_motion.m_axisTol;
  HelixSurface swept;
  Owner<GCurve> const placed = curve.copy();
  FrenetTransport const transport(m_tols);
  Trf placement;
  if (endsOnAxis || m_motion.findPlacement(m_from, &placement) || placed->transform(placement) ||
      createSweptSurface(path.get(), /*extendedPathParams=*/nullptr, placed.get(), &transport, &m_tols,
                         /*bSetSurfEnvelope=*/false, &swept.surface, &swept.isFlipped, /*poSideCurve0=*/nullptr,
                         /*poSideCurve1=*/nullptr, &swept.images))
    return A_FAIL(HelixSurface(), 8, "Failed to create a new swept surface through path helix.");
  // The sweep's flag is for the normal that points into the solid.
  swept.isFlipped = !swept.isFlipped;
  return swept;
}

HelixSurface HelixSurfaceMaker::sweepLine(GLine const& line) const {
  XYZ ends[2];
  line.getEnds(ends[0], ends[1]);
  double radii[2], heights[2];
  for (int end : {0, 1}) {
    radii[end] = m_motion.getRadius(ends[end]);
    heights[end] = m_motion.getHeight(ends[end]);
  }
  if (almostEqual(radii[0], radii[1])) return makeCylinder((radii[0] + radii[1]) / 2, heights[0], heights[1]);

  Owner<GCurve> helices[2];
  for (int end : {0, 1}) {
    if (std::fabs(radii[end]) <= DOUBLE_EPS) {
      ends[end] = ends[end] + m_motion.m_rise * m_motion.m_startAngle * m_motion.m_frame.m_z;
      continue;
    }
    helices[end] = makeHelix(radii[end], heights[end]);
    if (!helices[end]) return HelixSurface();
  }
  HelixSurface ruled;
  ruled.surface.reset(new RuledSurf(helices[0].get(), helices[0] ? nullptr : static_cast<double const*>(ends[0]),
                                    helices[1].get(), helices[1] ? nullptr : static_cast<double const*>(ends[1])));
  ruled.setStraightImages({{UV(0, 0), UV(0, 1)}, {UV(1, 0), UV(1, 1)}});
  return ruled;
}

HelixSurface HelixSurfaceMaker::makeCylinder(double radius, double startHeight, double endHeight) const {
  if (radius <= DOUBLE_EPS) return HelixSurface();
  Frame const& frame = m_motion.m_frame;
  XYZ const centre = frame.m_origin + startHeight * frame.m_z;
  HelixSurface cylinder;
  cylinder.surface.reset(new CylSurf(frame.m_x, frame.m_y, frame.m_z, centre, radius));
  cylinder.isFlipped = startHeight > endHeight;
  double const height = endHeight - startHeight, angles[2] = {m_from, m_to};
  UV corners[2][2];
  for (int end : {0, 1}) {
    double const rise = m_motion.m_rise * angles[end];
    corners[end][0] = UV(angles[end], rise);
    corners[end][1] = UV(angles[end], height + rise);
  }
  cylinder.setStraightImages(corners);
  return cylinder;
}

Owner<GCurve> HelixSurfaceMaker::makeHelix(double radius, double height) const {
  if (m_nPoints == 0)
    return GCylindricalHelix::create(radius, m_from, m_to, height, m_motion.m_rise, m_motion.getFrameTrf());
  Owner<GHermiteSpline> spline;
  if (createHelixSplineForRuledSurface(radius, m_from, m_to, height, m_motion, m_nPoints, &spline)) return nullptr;
  return spline;
}

}

HelixFace createUnboundedHelixFace(GCurve const& curve, HelixMotion const& motion, double startAngle, double endAngle,
                                   int nPoints, Geometry* geometry, int segment, SolidStyles const& styles,
                                   bool bUseExactHelix) {
  if (!bUseExactHelix && nPoints < 1) return A_FAIL(HelixFace(), 8, "Invalid nPoints in createUnboundedHelixFace()");
  HelixSurfaceMaker const maker{motion, startAngle, endAngle, bUseExactHelix ? 0 : nPoints,
                                geometry->getTessEpsCntrl()};
  HelixSurface made;
  if (curve.curveType() != GCT_LINE) {
    made = maker.sweepCurve(curve);
  } else {
    auto const* const line = dynamic_cast<GLine const*>(&curve);
    if (!line) return A_FAIL(HelixFace(), 8, "Invalid Line");
    made = maker.sweepLine(*line);
  }
  if (!made.surface) return HelixFace();

  FaceHist const hist(ExtrusionOfCurve, curve.getTag(), segment);
  HelixFace result;
  result.face = new Face(&hist, made.surface.release(), geometry, made.isFlipped);
  styles.apply(result.face);
  result.images = std::move(made.images);
  return result;
}

Err createHelixSplineForRuledSurface(double radius, double startAngle, double endAngle, double heightOffset,
                                     HelixMotion const& motion, int nPoints, Owner<GHermiteSpline>* spline) {
  if (!spline) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createHelixSplineForRuledSurface.");
  Arr<XYZ> pnts;
  Arr<double> angles;
  XYZ tangents[2];
  for (int i = 0; i < nPoints; ++i) {
    bool const isLast = i + 1 == nPoints;
    double const angle = isLast ? endAngle : startAngle + i * (endAngle - startAngle) / (nPoints - 1);
    double const x = radius * std::cos(angle), y = radius * std::sin(angle);
    pnts.append(XYZ(x, y, motion.m_rise * angle + heightOffset));
    angles.append(angle);
    if (i == 0 || isLast) tangents[isLast] = XYZ(-y, x, motion.m_rise);
  }
  // By the angle, so that the neighbours' edges run along it evenly.
  Owner<GHermiteSpline> made(new GHermiteSpline(pnts, tangents[0], tangents[1], /*periodic=*/false, &angles));
  if (!made->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Cannot create new Hermite spline.");
  if (Err const err = made->transform(motion.getFrameTrf())) return err;
  *spline = std::move(made);
  return ERR_SUCCESS;
}
