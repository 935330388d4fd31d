#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/patches/BoxSides.h"
#include "quilts/patches/QuiltPatch.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// Sides that are points are left out.
static void drawBox(Surface const& surface, Envelope const& box, OwnerArr<GNode>& nodes) {
  for (auto const& [varyingIdx, start, end, value] : getSidesOfBox(box[0], box[1])) {
    Owner<GCurve> curve;
    Err const err = surface.createIsoparametricCurve(varyingIdx, start, end, value, &curve);
    if (err == ERR_SINGULAR) continue;
    if (err || !curve)
      A_WARN(8, "Cannot create an isoparametric curve. Should not be a case!");
    else
      nodes.append(std::move(curve));
  }
}

static Err makeDebugFace(Surface const& surface, Envelope const& box, int faceNumber, Geometry& geometry) {
  Owner<Surface> copy = surface.copy(/*copyEnvelope=*/false);
  FaceHist const hist(DividedSurfaceAdditionalFaces, 0, faceNumber);
  Face* const face = makeFaceForEnvelope(copy, &geometry, &box, &hist);
  if (!face)
    return A_FAIL(ERR_FAILURE, 8, "makeFaceForEnvelope() failed in QuiltPatch::generateDebugGraphicsForFaces().");
  face->setFlag(GF_TWO_SIDED, true);
  face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

Err QuiltPatch::generateDebugGraphicsForFaces(Surface const* seed, double const (*box)[2], int faceNumber,
                                              Geometry* geometry, OwnerArr<GNode>* nodes) const {
  if (!seed || !box || (!geometry && !nodes)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  Surface const* surface = nullptr;
  switch (m_patchType) {
    case PointSingularity:
      return ERR_SUCCESS;
    case PointSingularityWithBeltOnly:
      if (!m_oBeltCurve) return A_FAIL(ERR_SUCCESS, 8, "Missing a belt curve");
      if (nodes) nodes->append(m_oBeltCurve->copy());
      return ERR_SUCCESS;
    case UndefinedPatch:
      return A_FAIL(ERR_SUCCESS, 8, "The patch has not been set properly but is asked to generate temporal graphics");
    case SeedSurface:
      surface = seed;
      break;
    case ConstructedSurface:
    case PointSingularityWithBeltAndSurface:
      if (!m_oSurf) return A_FAIL(ERR_SUCCESS, 8, "The quilt patch misses its constructed surface");
      surface = m_oSurf.get();
      break;
    default:
      return A_FAIL(ERR_SUCCESS, 8, "Quilt patch of unknown type");
  }

  Envelope patchBox;
  translateIntoPatchUV(box, patchBox);
  if (m_oAdapter) {
    double corners[2][2];
    (void)patchBox.getCorners(corners);
    return m_oAdapter->generateDebugGraphicsForFaces(surface, corners, DividedSurfaceAdditionalFaces, faceNumber,
                                                     geometry, nodes);
  }
  if (nodes) drawBox(*surface, patchBox, *nodes);
  return geometry ? makeDebugFace(*surface, patchBox, faceNumber, *geometry) : ERR_SUCCESS;
}

Err QuiltPatch::generatePatchBoundaries(Surface const* seed, double umin, double vmin, double umax, double vmax,
                                        OwnerArr<GNode>* nodes) const {
  if (!seed || !nodes || !(umax >= umin + DOUBLE_EPS) || !(vmax >= vmin + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  switch (m_patchType) {
    case SeedSurface:
    case ConstructedSurface:
      break;
    case PointSingularity:
    case PointSingularityWithBeltAndSurface:
    case NonPointSingularity:
    case PointSingularityWithBeltOnly:
      return ERR_SINGULAR;
    case UndefinedPatch:
      return A_FAIL(ERR_FAILURE, 8, "Should not be called for an unset patch");
    default:
      return A_FAIL(ERR_FAILURE, 8, "Encounterd an unexpected patch type");
  }
  struct {
    int varIdx;
    double t0, t1, value;
  } const sides[4] = {{0, umin, umax, vmin}, {0, umin, umax, vmax}, {1, vmin, vmax, umin}, {1, vmin, vmax, umax}};
  for (auto const& [varIdx, t0, t1, value] : sides) {
    Owner<GCurve> curve;
    Err const err = createIsoParametricCurve(curve, seed, varIdx, t0, t1, value, nullptr);
    bool const isMade = static_cast<bool>(curve);
    if (isMade) nodes->append(std::move(curve));
    if (err != ERR_SINGULAR && (err || !isMade)) return A_FAIL(ERR_FAILURE, 8, "Failed. Intersting");
  }
  return generateAdditionalDebugGraphicsForBoundaries(nodes);
}

Err QuiltPatch::generateAdditionalDebugGraphicsForBoundaries(OwnerArr<GNode>* nodes) const {
  if (!nodes) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  auto const* const adapter = dynamic_cast<TriangularCrossSurfAdapter const*>(m_oAdapter.get());
  if (!adapter) return ERR_SUCCESS;
  if (!m_oSurf) return A_FAIL(ERR_FAILURE, 8, "Strange - surface is missing");
  // The segment that the open corner stands for.
  XYZ ends[2];
  (void)adapter->evaluateUVa(m_oSurf.get(), UV(1, 0), ends[0], nullptr, nullptr, nullptr);
  (void)adapter->evaluateUVa(m_oSurf.get(), UV(0, 1), ends[1], nullptr, nullptr, nullptr);
  nodes->append(new GLine(/*bounded=*/true, ends[0], ends[1]));
  return ERR_SUCCESS;
}
