// Quilts of seeds that turn about an axis. All columns of a row share one patch: around the seed's own range of angles lie others
// of a fixed width.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/CountCells.h"
#include "quilts/quilters/ProfileExtension.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/revolved/SurfRev.h"

// Lays out grids for cylinders, cones and surfaces of revolution. The columns come first and alike
// for all three, from the seed's range of angles; the type of the seed then decides how the rows
// along v are made. A cylinder needs a single row and a cone two that meet at the apex, while a
// surface of revolution gets its rows from extensions of the profile at both ends. Each row holds
// one patch.
static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuilt::quiltRotationSurfacesForEnvelope() {
  Envelope seedEnv;
  if (m_oSeedSurf->getEnvelope(&seedEnv)) return ERR_FAILURE;
  if (Err const err = layOutColumnsAboutAxis(seedEnv[0][0], seedEnv[1][0])) return err;
  switch (m_oSeedSurf->surfaceType()) {
    case SURF_TYPE_CYLSURF:
      return quiltCylinder();
    case SURF_TYPE_CONESURF:
      return quiltCone(seedEnv[0][1]);
    case SURF_TYPE_SURFREV:
      return quiltSurfRev();
    default:
      return ERR_FAILURE;
  }
}

Err SurfaceQuilt::layOutColumnsAboutAxis(double startAngle, double endAngle) {
  constexpr double FULL_TURN = 6.281439977927586;  // less a tenth of a degree
  constexpr double MAX_MARGIN = 0.017453292519943278;
  constexpr double NARROW_COLUMN = 2.6179938779914917, WIDE_COLUMN = 3.6651914291880883;  // 150 and 210 degrees
  constexpr double SPARE = 0.9;                                                           // of a column
  double const range = endAngle - startAngle;
  if (range > FULL_TURN) A_WARN(8, "Sick! - a rotational surf with 2PI or even wider envelope");
  // Widens the seed's column by up to a degree on each side, while leaving a gap in the turn. A
  // range of 359 degrees gets 0.4 on each side, a full turn nothing.
  double const margin = std::clamp((TWO_PI - range) / 2 - TENTH_DEGREE, 0.0, MAX_MARGIN);
  double const low = startAngle - margin, high = endAngle + margin;
  double const width = high - low >= PI ? WIDE_COLUMN : NARROW_COLUMN;

  int before, after;
  if (countCells((low - m_envRequest[0][0]) / width + SPARE, before) ||
      countCells((m_envRequest[1][0] - endAngle - margin) / width + SPARE, after))
    return ERR_FAILURE;
  // The larger count serves both sides, so the seed's column is in the middle, between dividers
  // count and count + 1. For a seed from 0 to 90 degrees and a count of 1 they are -151, -1, 91
  // and 241 degrees.
  int const count = std::max(before, after);
  m_dividersU.resize(2 * count + 2);
  for (int i = 0; i <= count; ++i) {
    m_dividersU[count - i] = low - i * width;
    m_dividersU[count + 1 + i] = high + i * width;
  }
  m_basePatchUv0[0] = m_basePatchUv1[0] = count;
  m_isUcompressed = true;
  return ERR_SUCCESS;
}

Err SurfaceQuilt::quiltCylinder() {
  constexpr double EXTENSION = 5;  // times the height of the request
  double const low = m_envRequest[0][1], high = m_envRequest[1][1];
  // A request from 0 to 2 gives a row from -10 to 12.
  double const extension = EXTENSION * (high - low);
  m_dividersV.clear();
  m_dividersV.append(low - extension);
  m_dividersV.append(high + extension);
  m_basePatchUv0[1] = m_basePatchUv1[1] = 0;
  m_patches.clear();
  m_patches.append(new QuiltPatch);
  m_patches[0]->setAsSeed();
  return ERR_SUCCESS;
}

// The apex is at v = 0 and divides the rows: the seed lies above it, the reversed cone below, and
// both carry the same singularity.
Err SurfaceQuilt::quiltCone(double seedStart) {
  if (seedStart < 0)
    return A_FAIL(ERR_FAILURE, 8,
                  "SurfaceQuilt::quiltRotationSurfacesForEnvelope() encountered a face hosted by a cone surface with "
                  "envelope extending along v-axis into negative half-space. Unexpected, will not be processed");
  auto const& cone = static_cast<ConeSurf const&>(*m_oSeedSurf);
  int const apexId = makeNewUvEvaluPntId();
  QuiltPatchSingularity const apex(/*varyingIdx=*/0, apexId, 0, cone.getCenter());

  constexpr double EXTENSION = 5;
  // Stored quilts count with the upper bound of u. The lower one of v comes in only where the request wouldn't be covered.
  double const lowV = m_envRequest[0][1];
  double reach = std::max(m_envRequest[1][1], std::abs(m_envRequest[1][0]));
  // With upper bounds of 3 for u and 2 for v the rows reach from -15 to 15. A lower v of -30 would
  // lie outside, so the reach becomes 30 and the rows go from -150 to 150.
  if (-EXTENSION * reach > lowV) reach = std::abs(lowV);
  m_dividersV.clear();
  for (double const side : {-1, 0, 1}) m_dividersV.append(side * EXTENSION * reach);
  m_basePatchUv0[1] = m_basePatchUv1[1] = 1;
  m_patches.clear();
  for (int row = 0; row < 2; ++row) m_patches.append(new QuiltPatch);
  m_patches[0]->setReverseConeAsPointWithBeltAndSurface(cone, -1, 0, apexId);
  m_patches[1]->setAsSeed();
  for (int row = 0; row < 2; ++row) m_patches[row]->addSingularity(apex);
  return ERR_SUCCESS;
}

Err SurfaceQuilt::quiltSurfRev() {
  constexpr double MIN_RANGE = 1e-7;
  auto const& seed = static_cast<SurfRev const&>(*m_oSeedSurf);
  GCurve const* const profile = seed.getProfile();
  if (!profile) return ERR_FAILURE;
  double range[2];
  profile->getEndParams(range);
  if (!(range[1] - range[0] >= MIN_RANGE))
    return A_FAIL(ERR_FAILURE, 8,
                  "SurfaceQuilt::quiltRotationSurfacesForEnvelope() has encountered a SurfRev with an extremely short "
                  "profile curve . Failing");

  // Length per unit of v: a profile of length 10 over a range of 2 gives 5. The check above keeps
  // the divisor from being zero.
  double const averageSpeed = profile->exactLengthSlowlyComputed() / (range[1] - range[0]);
  Owner<QuiltPatch> seedPatch(new QuiltPatch);
  seedPatch->setAsSeed();
  Arr<double> dividers;
  OwnerArr<QuiltPatch> patches;
  int numStartDividers = 0;
  for (int end = 0; end < 2; ++end) {
    // Both extensions draw on the quilt's one counter, so that the poles at the two ends get
    // different ids.
    ProfileExtension extension(seed, end, averageSpeed, m_uvEvaluPntCounter);
    if (Err const err = extension.extendTo(m_envRequest[end][1], *seedPatch)) return err;
    Arr<double>& outwards = extension.getDividers();
    OwnerArr<QuiltPatch>& rows = extension.getPatches();
    if (end == 0) {
      numStartDividers = outwards.size();
      // An extension lists its rows from the profile outwards. Those before the start are
      // therefore reversed, so that v grows through the whole grid.
      for (int i = outwards.size() - 1; i >= 0; --i) dividers.append(outwards[i]);
      for (int i = rows.size() - 1; i >= 0; --i) patches.append(std::move(rows.slot(i)));
    } else {
      dividers.appendAll(outwards);
      // Moved only now, since the second extension may still have to tell the seed's patch of a
      // pole.
      patches.append(std::move(seedPatch));
      patches.appendAll(std::move(rows));
    }
  }
  // The rows are gathered in locals and swapped in at the end, so a failing extension leaves the
  // former ones in place.
  m_dividersV.swap(dividers);
  m_patches.swap(patches);
  // The start's last divider is where the profile begins. With three dividers there, two rows
  // precede the seed, whose row is 2.
  m_basePatchUv0[1] = m_basePatchUv1[1] = numStartDividers - 1;
  return ERR_SUCCESS;
}
