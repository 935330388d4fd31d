#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

struct SurfaceQuilt::Request {
  Envelope env;
  double belts[2];  // of u and v
  bool olderAlgorithms;
  OwnerArr<GNode>* debugGraphics;
  bool debugFlag, debugFlag2;
  double corners[2][2];  // of the seed's working area
};

// A belt off the seed is replaced by the middle.
static double checkBelt(double belt, double low, double high, char const* warning) {
  if (belt >= low - DOUBLE_EPS && belt <= high + DOUBLE_EPS) return belt;
  return A_FAIL((low + high) / 2, 8, "%s", warning);
}

Err SurfaceQuilt::quiltForEnvelope(Envelope const& envRequest, double beltU, double beltV, bool olderAlgorithms,
                                   OwnerArr<GNode>* debugGraphics, bool debugFlag, bool debugFlag2) {
  if (!m_oSeedSurf) return ERR_FAILURE;
  Envelope seedEnv;
  if (m_oSeedSurf->getEnvelope(&seedEnv)) return A_FAIL(ERR_FAILURE, 8, "Where is my envelope ?!");
  Request request{envRequest, {beltU, beltV}, olderAlgorithms, debugGraphics, debugFlag, debugFlag2, {}};
  Err const err = m_oSeedSurf->getWorkingCorners(request.corners);
  if (err == ERR_NOT_APPLICABLE)
    (void)seedEnv.getCorners(request.corners);  // it is set
  else if (err)
    return A_FAIL(ERR_FAILURE, 8, "The failure of this utility is completely unexpected. Failing as well");

  request.belts[0] =
      checkBelt(beltU, seedEnv[0][0], seedEnv[1][0],
                "Strange U-belt value. Will used the adjusted value - middle of the enevelope along the axis");
  request.belts[1] =
      checkBelt(beltV, seedEnv[0][1], seedEnv[1][1],
                "Strange V-belt value. WIll used the adjusted value - middle of the enevelope along the axis");

  resetForRequest(request);
  if (Err const quiltErr = quiltSeed(request))
    return A_FAIL(quiltErr, 8, "SurfaceQuilt::quiltForEnvelope() did not set the quilt. Why?");

  constexpr int SAMPLES_PER_EDGE = 4;
  constexpr double TOL = 0.001;
  bool isValid = false;
  m_isSet = true;
  if (validateQuilt(isValid, SAMPLES_PER_EDGE, TOL, debugGraphics) || !isValid) {
    m_isSet = false;
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::quiltForEnvelope() - newly made quilt did not pass the validation");
  }
  return ERR_SUCCESS;
}

void SurfaceQuilt::resetForRequest(Request const& request) {
  m_envRequest = request.env;
  m_envRequest.updateEnvelopeForEnv(request.corners);
  m_uvEvaluPntCounter = 0;
  m_isSet = false;
  m_isUcompressed = false;
}

Err SurfaceQuilt::quiltSeed(Request const& request) {
  switch (m_oSeedSurf->surfaceType()) {
    case SURF_TYPE_PLANE:
      return quiltPlane();
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
    case SURF_TYPE_SURFREV:
      return quiltRotationSurfacesForEnvelope();
    case SURF_TYPE_RULEDSURF:
      return quiltRuledSurf(request);
    case SURF_TYPE_HERMITESURF:
      return quiltHermiteSurf(request);
    default:
      return ERR_FAILURE;
  }
}

// One patch that reaches far beyond the request.
Err SurfaceQuilt::quiltPlane() {
  constexpr double EXTENSION = 5;  // times the size of the request
  double corners[2][2];
  for (int axis = 0; axis < 2; ++axis) {
    double const low = m_envRequest[0][axis], high = m_envRequest[1][axis];
    double const extension = EXTENSION * (high - low);
    corners[0][axis] = low - extension;
    corners[1][axis] = high + extension;
  }
  quiltSeedAlone(corners);
  return ERR_SUCCESS;
}

void SurfaceQuilt::quiltSeedAlone(double const (*corners)[2]) {
  for (int axis = 0; axis < 2; ++axis) {
    Arr<double>& dividers = axis == 0 ? m_dividersU : m_dividersV;
    dividers.clear();
    for (int end = 0; end < 2; ++end) dividers.append(corners[end][axis]);
    m_basePatchUv0[axis] = m_basePatchUv1[axis] = 0;
  }
  m_patches.clear();
  m_patches.append(new QuiltPatch);
  m_patches[0]->setAsSeed();
}

Err SurfaceQuilt::quiltRuledSurf(Request const& request) {
  auto const& seed = static_cast<RuledSurf const&>(*m_oSeedSurf);
  auto const& corners = request.corners;
  if (seed.getProfileCurve(0) && seed.getProfileCurve(1)) {
    if (!request.olderAlgorithms) {
      if (!quiltForCurveCurveRuledSurf2010(corners, request.debugGraphics, request.debugFlag)) return ERR_SUCCESS;
      resetForRequest(request);
    }
    return quiltForGenericSurf(request.belts[0], request.belts[1], /*olderAlgorithms=*/true, request.debugGraphics,
                               request.debugFlag, request.debugFlag2);
  }

  if (corners[0][0] < -DOUBLE_EPS || corners[1][0] > 1 + DOUBLE_EPS)
    return A_FAIL(
        ERR_FAILURE, 8,
        "Aha! A quilt is requested for a point-rule ruled surface protruding along U-axis out of the 'natural' "
        "range <0, 1>. Please save the model & the hournal - a new regression test should be constructed for "
        "this Divided Surface");
  if (corners[0][1] < -DOUBLE_EPS || corners[1][1] > 1 + DOUBLE_EPS)
    return A_FAIL(
        ERR_FAILURE, 8,
        "Aha! A quilt is requested for a point-rule ruled surface protruding along V-axis out of the 'natural' "
        "range <0, 1>. Please save the model & the hournal - a new regression test should be constructed for "
        "this Divided Surface");
  return quiltPointPlusCurveRuledSurfForEnvelope(request.debugGraphics);
}

namespace {

// Which sides of a free-form seed begin and end in one point.
struct DegenerateSides {
  int count = 0;
  bool isDegenerate[2][2] = {{false, false}, {false, false}};  // by constant parameter, low and high side
  bool hasClosedIsoCurve = false;                              // such a side that is no single point
};

Err examineDegenerateSide(Surface const& seed, double const (&corners)[2][2], int constIdx, double value,
                          DegenerateSides& sides) {
  int const varyingIdx = 1 - constIdx;
  Owner<GCurve> curve;
  Err const err =
      seed.createIsoparametricCurve(varyingIdx, corners[0][varyingIdx], corners[1][varyingIdx], value, &curve);
  if (err == ERR_SINGULAR) return ERR_SUCCESS;
  if (err)
    return A_FAIL(ERR_FAILURE, 8,
                  "Should not be a case - isoparmetric curve should always be created (or a singularity reported). "
                  "Failing");
  if (!curve)
    return A_FAIL(ERR_FAILURE, 8,
                  "Should not be a case - isoparmetric curve has been supposedly created successfully but it is not "
                  "there. Failing");
  if (curve->approxLength() < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "Should not be a case - such short isoparmetric curves should be reported as singularities. Failing");
  sides.hasClosedIsoCurve = true;
  return ERR_SUCCESS;
}

Err findDegenerateSides(Surface const& seed, double const (&corners)[2][2], DegenerateSides& sides) {
  XYZ pnts[2][2];  // by the ends of u and v
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) seed.evaluate(UV(corners[i][0], corners[j][1]), pnts[i][j]);
  for (int constIdx = 0; constIdx < 2; ++constIdx) {
    for (int end = 1; end >= 0; --end) {
      XYZ const& first = constIdx == 0 ? pnts[end][0] : pnts[0][end];
      XYZ const& last = constIdx == 0 ? pnts[end][1] : pnts[1][end];
      if (!(vecDist(first, last) < DOUBLE_EPS)) continue;
      ++sides.count;
      sides.isDegenerate[constIdx][end] = true;
      if (Err const err = examineDegenerateSide(seed, corners, constIdx, corners[end][constIdx], sides)) return err;
    }
  }
  return ERR_SUCCESS;
}

}

Err SurfaceQuilt::quiltHermiteSurf(Request const& request) {
  DegenerateSides sides;
  if (Err const err = findDegenerateSides(*m_oSeedSurf, request.corners, sides)) return err;
  if (sides.count < 2)
    return quiltForGenericSurf(request.belts[0], request.belts[1], request.olderAlgorithms, request.debugGraphics,
                               request.debugFlag, request.debugFlag2);
  if (sides.hasClosedIsoCurve)
    return A_FAIL(
        ERR_FAILURE, 8,
        "Aha! A surface quilt for a hermite surface such that at least one side of its envelope corresponds to a "
        "non-zero iso-curve with coinciding ends is being requested. Such surfaces can be handled in principle "
        "but currently they are not supported as I have not encountered a single one before. Please save the "
        "journal and .qpl/.tav and file an SPR");
  if (sides.count > 2)
    return A_FAIL(
        ERR_FAILURE, 8,
        "Aha! A surface quilt for a hermite surface such that at least three sides of its envelope correspond to "
        "point-like singularities is being requested. Such surfaces can be handled in principle but currently "
        "they are not supported as I have not encountered a single one before. Please save the journal and "
        ".qpl/.tav and file an SPR");
  if (sides.isDegenerate[1][0] == sides.isDegenerate[1][1])
    return quiltGenericWithTwoOppositeSinguls(request.belts[0], request.belts[1], request.corners,
                                              request.debugGraphics, request.debugFlag);
  return A_FAIL(
      ERR_FAILURE, 8,
      "A surface quilt for a hermite surface such that two (and only two) adjacent sides of its envelope "
      "correspond to point-like singularities is being requested. Such surfaces can be handled in principle but "
      "currently they are not supported as I have not encountered a single one before. Please save the journal "
      "and .qpl/.tav and file an SPR");
}
