#include "quilts/patches/QuiltPatch.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

A_CLASS(QuiltPatch,
        ADDTable{
            8,
            3,
            {A_FIELD(QuiltPatch, m_uvEvaluPnt), A_FIELD(QuiltPatch, m_coefU), A_FIELD(QuiltPatch, m_coefV),
             A_FIELD(QuiltPatch, m_shiftU), A_FIELD(QuiltPatch, m_shiftV), A_FIELD(QuiltPatch, m_evaluPntId),
             A_FIELD(QuiltPatch, m_patchType), A_FIELD(QuiltPatch, m_uvFlipped), A_FIELD(QuiltPatch, m_singularities),
             A_FIELD(QuiltPatch, m_oSurf), A_FIELD(QuiltPatch, m_oAdapter), A_FIELD(QuiltPatch, m_oBeltCurve)}})

char const* const QuiltPatch::PatchTypeNames[7] = {"SeedSurface",
                                                   "ConstructedSurface",
                                                   "PointSingularity",
                                                   "PointSingularityWithBeltAndSurface",
                                                   "NonPointSingularity",
                                                   "UndefinedPatch",
                                                   "PointSingularityWithBeltOnly"};

QuiltPatch::~QuiltPatch() = default;

void QuiltPatch::dropContents() {
  m_oSurf.reset();
  m_oAdapter.reset();
  m_oBeltCurve.reset();
  m_singularities.clear();
}

void QuiltPatch::setCoefs(double coefU, double coefV, double shiftU, double shiftV, bool uvFlipped) {
  m_coefU = coefU;
  m_coefV = coefV;
  m_shiftU = shiftU;
  m_shiftV = shiftV;
  m_uvFlipped = uvFlipped;
}

void QuiltPatch::reset() {
  dropContents();
  m_patchType = UndefinedPatch;
  m_evaluPntId = -1;
  vecZero(m_uvEvaluPnt);
  setCoefs(0, 0, 0, 0, /*uvFlipped=*/false);
}

void QuiltPatch::setAsSeed() {
  reset();
  m_patchType = SeedSurface;
  setCoefs(1, 1, 0, 0, /*uvFlipped=*/false);
}

void QuiltPatch::setAsNonPointSingularity() {
  setAsSeed();
  m_patchType = NonPointSingularity;
}

void QuiltPatch::setAsPointSingularity(int evaluPntId, double const* pnt) {
  XYZ const point = pnt;  // may be this patch's own
  reset();
  m_patchType = PointSingularity;
  m_evaluPntId = evaluPntId;
  vecScale(point, 1, m_uvEvaluPnt);
}

// Kinds that can do without an envelope, or that have a natural one.
static void setMissingEnvelope(Surface& surface) {
  if (surface.isEnvelopeSet()) return;
  SurfaceType const type = surface.surfaceType();
  if (type == SURF_TYPE_RULEDSURF) {
    surface.updateEnvelopeForPnt(UV(0, 0));
    surface.updateEnvelopeForPnt(UV(1, 1));
  } else if (type != SURF_TYPE_SURFREV && type != SURF_TYPE_PLANE) {
    A_WARN(
        8,
        "QuiltPatch::setAsConstructed() was called for a surface with un-set envelope which is not a rev surface or a "
        "plane. Interesting");
  }
}

void QuiltPatch::setAsConstructed(Surface const* surface, SurfaceAdapter* adapter, double coefU, double coefV,
                                  double shiftU, double shiftV, bool uvFlipped) {
  if (!surface) A_WARN(8, "QuiltPatch::setAsConstructed() was called for NULL surface. This is Wrong!");
  Owner<Surface> copy = surface ? surface->copy(/*copyEnvelope=*/true) : nullptr;
  m_oAdapter.reset(adapter);  // throws for the one that is held already, before anything changes
  Owner<SurfaceAdapter> newAdapter = std::move(m_oAdapter);
  reset();
  m_patchType = ConstructedSurface;
  m_oSurf = std::move(copy);
  m_oAdapter = std::move(newAdapter);
  setCoefs(coefU, coefV, shiftU, shiftV, uvFlipped);
  if (m_oSurf) setMissingEnvelope(*m_oSurf);
}

// Surfaces of point patches collapse into the point; one that doesn't is reported, and used all the same.
static void checkAgainstMagicPoint(Surface const& surface, XYZ const& pnt) {
  switch (surface.surfaceType()) {
    case SURF_TYPE_CONESURF:
      if (vecDist(static_cast<ConeSurf const&>(surface).getCenter(), pnt) > DOUBLE_EPS)
        A_WARN(8, "magic point does not coincide with the pole of the cone. Should it reall be so?");
      break;
    case SURF_TYPE_SURFREV: {
      auto const& rev = static_cast<SurfRev const&>(surface);
      Trf trf;
      if (!rev.getProfile() || rev.getTrfFromCanonical(&trf)) A_WARN(8, "Something is very wrong");
      break;
    }
    case SURF_TYPE_RULEDSURF: {
      auto const& ruled = static_cast<RuledSurf const&>(surface);
      XYZ profile;
      if (ruled.getProfilePoint(ruled.getProfileCurve(0) ? 1 : 0, profile)) break;  // two curves
      if (vecDist(profile, pnt) > DOUBLE_EPS)
        A_WARN(8, "Magic point does not coincide with the profile point of the ruled surf. Should it reall be so?");
      break;
    }
    case SURF_TYPE_PLANE: {
      UV uv;
      double dist = UNSET_DOUBLE;
      if (surface.projectPntToSurf(pnt, uv, &dist) || dist > DOUBLE_EPS)
        A_WARN(
            8,
            "Was called for a plane (representing a ray) which does not contain a magic point. Should it reall be so?");
      break;
    }
    case SURF_TYPE_HERMITESURF:
      break;
    default:
      A_WARN(8, "Surface of this type was not expected in the patch of this type");
  }
}

void QuiltPatch::setAsPointWithBeltAndSurface(Owner<Surface>& surface, double const* pnt, int evaluPntId, double coefU,
                                              double coefV, double shiftU, double shiftV, bool uvFlipped) {
  XYZ const point = pnt ? XYZ(pnt) : XYZ();
  reset();
  if (!surface || !pnt) return A_WARN(8, "Abused by bad arguments");
  checkAgainstMagicPoint(*surface, point);
  m_patchType = PointSingularityWithBeltAndSurface;
  m_oSurf = std::move(surface);
  vecScale(point, 1, m_uvEvaluPnt);
  m_evaluPntId = evaluPntId;
  setCoefs(coefU, coefV, shiftU, shiftV, uvFlipped);
}

void QuiltPatch::setAsPointWithBeltOnly(double const* pnt, double const* dir, int evaluPntId, int varIdx,
                                        double constValue, double t0, double t1) {
  XYZ const point = pnt ? XYZ(pnt) : XYZ();
  reset();
  if (!pnt || !dir || evaluPntId < 0 || (varIdx != 0 && varIdx != 1) || std::abs(t0 - t1) < DOUBLE_EPS)
    return A_WARN(8, "Abused by bad parameters");
  m_patchType = PointSingularityWithBeltOnly;
  vecScale(point, 1, m_uvEvaluPnt);
  m_evaluPntId = evaluPntId;
  m_oBeltCurve.reset(new GLine(/*bounded=*/true, point, point + XYZ(dir) * std::abs(t1 - t0), -1));
  double coef, shift;
  findCoefs(t0, t1, coef, shift, 0, 1);
  if (varIdx == 0)
    setCoefs(coef, 0, shift, constValue, /*uvFlipped=*/false);
  else
    setCoefs(0, coef, constValue, shift, /*uvFlipped=*/false);
}

void QuiltPatch::setReverseConeAsPointWithBeltAndSurface(ConeSurf const& cone, double coefV, double shiftV,
                                                         int evaluPntId) {
  XYZ x, y, z, apex;
  cone.getVecs(x, y, z, apex);
  Owner<Surface> reversed(new ConeSurf(-x, -y, -z, apex, cone.getHalfAngle()));
  reset();
  m_patchType = PointSingularityWithBeltAndSurface;
  m_oSurf = std::move(reversed);
  vecScale(apex, 1, m_uvEvaluPnt);
  m_evaluPntId = evaluPntId;
  setCoefs(1, coefV, 0, shiftV, /*uvFlipped=*/false);
}

void QuiltPatch::setAs(QuiltPatch const& other) {
  if (&other == this) return;
  dropContents();
  vecScale(other.m_uvEvaluPnt, 1, m_uvEvaluPnt);
  setCoefs(other.m_coefU, other.m_coefV, other.m_shiftU, other.m_shiftV, other.m_uvFlipped);
  m_evaluPntId = other.m_evaluPntId;
  m_patchType = other.m_patchType;
  m_singularities = other.m_singularities;
  if (other.m_oSurf) m_oSurf = other.m_oSurf->copy(/*copyEnvelope=*/true);
  if (other.m_oAdapter) m_oAdapter.reset(other.m_oAdapter->copy());
  if (other.m_oBeltCurve) m_oBeltCurve = other.m_oBeltCurve->copy();
}

void QuiltPatch::addSingularity(QuiltPatchSingularity const& singularity) {
  constexpr double SAME_POINT_TOL = 1e-8;
  int const id = singularity.getUvEvaluPntId();
  if (id < 0) return A_WARN(8, "Unset singularities should not be added");
  if (m_patchType == PointSingularity && m_evaluPntId == id)
    return A_WARN(8, "The main singularity of PointSingularity patch should not be explicitly inserted");
  for (int i = m_singularities.size() - 1; i >= 0; --i) {
    QuiltPatchSingularity const& present = m_singularities[i];
    if (!(vecDist(present.getSingulPoint(), singularity.getSingulPoint()) < SAME_POINT_TOL)) continue;
    bool const isSameLine = present.getVaryingIdx() == singularity.getVaryingIdx() &&
                            std::abs(present.getConstQuiltParam() - singularity.getConstQuiltParam()) < DOUBLE_EPS;
    if (isSameLine) return A_WARN(8, "QuiltPatch::addSingularity() was called to add an already inserted singularity");
    return A_WARN(8,
                  "QuiltPatch::addSingularity() was called to add a singularity with point coinciding to a point of "
                  "already inserted singularity");
  }
  m_singularities.append(singularity);
}

void QuiltPatch::flipMySurface() {
  if (!m_oSurf) return A_WARN(8, "Should not be called for a patch which does not own a surface");
  m_oSurf->setOrientFlag(!m_oSurf->getOrientFlag());
}

void QuiltPatch::findCoefs(double s0, double s1, double& coef, double& shift, double c0, double c1) {
  if (std::abs(s0 - s1) < DOUBLE_EPS || std::abs(c0 - c1) < DOUBLE_EPS)
    A_WARN(8, "Invali arguments in QuiltPatch::findCoefs()");
  coef = s0 == s1 ? 0 : (c1 - c0) / (s1 - s0);
  shift = c0 - coef * s0;
}
