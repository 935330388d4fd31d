#include "surfaces/SharedSurface.h"

#include <algorithm>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SharedSurface";

A_CLASS(SharedSurfInfo, ADDTable{8, 1, {A_FIELD(SharedSurfInfo, m_oSurf), A_FIELD(SharedSurfInfo, m_refCount)}})

A_CLASS(SharedSurface, ADDTable{8,
                                1,
                                {A_FIELD(SharedSurface, m_pGeom), A_FIELD(SharedSurface, m_sharedSurfInfoIdx),
                                 A_FIELD(SharedSurface, m_bConstructedOk)}})

SharedSurface::SharedSurface(Geometry* geometry, int sharedSurfInfoIdx) {
  if (!geometry || sharedSurfInfoIdx < 0) {
    A_WARN(8, "Invalid input for SharedSurface constructor.");
    return;
  }
  m_pGeom = geometry;
  m_sharedSurfInfoIdx = sharedSurfInfoIdx;
  OwnerArr<SharedSurfInfo> const& table = geometry->m_sharedSurfInfo;
  m_bConstructedOk = sharedSurfInfoIdx < table.size() && table[sharedSurfInfoIdx];
  if (m_bConstructedOk) {
    ++table[sharedSurfInfoIdx]->m_refCount;
  } else {
    A_WARN(8, "Input sharedSurfInfoIdx is invalid in SharedSurface constructor.");
  }
}

SharedSurface::~SharedSurface() {
  if (m_bConstructedOk && m_pGeom && m_pGeom->registerSharedSurfaceDeletion(m_sharedSurfInfoIdx))
    A_WARN(8, "A problem occurred while deleting a SharedSurface; please file a SPR.");
}

// The master

SharedSurfInfo const* SharedSurface::getSharedSurfInfo() const {
  if (!m_bConstructedOk || !m_pGeom || m_sharedSurfInfoIdx < 0)
    return A_FAIL(nullptr, 8, "Null or invalid SharedSurface object.");
  SharedSurfInfo const* const info = m_pGeom->getSharedSurfaceInfo(m_sharedSurfInfoIdx);
  if (!info) A_WARN(8, "Corrupt SharedSurface.");
  return info;
}

Surface const* SharedSurface::getMasterSurface() const {
  SharedSurfInfo const* const info = getSharedSurfInfo();
  if (!info) return nullptr;
  Surface const* const master = info->m_oSurf.get();
  if (!master) return A_FAIL(nullptr, 8, "SharedSurface has a null underlying surface.");
  if (master->surfaceType() == SURF_TYPE_SHAREDSURFACE)
    return A_FAIL(nullptr, 8, "Master surface is a SharedSurface? Please file a P1 SPR.");
  return master;
}

Err SharedSurface::getMasterSurfaceType(SurfaceType* type) const {
  if (type) *type = SURF_TYPE_BASE;
  if (!type || !m_bConstructedOk)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SharedSurface::getMasterSurfaceType.");
  Surface const* const master = getMasterSurface();
  if (!master) return ERR_FAILURE;
  *type = master->surfaceType();
  return ERR_SUCCESS;
}

SurfaceType SharedSurface::surfaceType() const {
  if (!m_bConstructedOk) return A_FAIL(SURF_TYPE_BASE, 8, "surfaceType called for a null SharedSurface.");
  return SURF_TYPE_SHAREDSURFACE;
}

// Queries that the master answers

Surface const* SharedSurface::findMaster(char const* operation, int severity) const {
  if (!m_bConstructedOk) return A_FAIL(nullptr, 8, "Invalid input for SharedSurface::%s.", operation);
  Surface const* const master = getMasterSurface();
  if (!master) A_WARN(severity, "Cannot retrieve master surface or corrupt shared surface data.");
  return master;
}

template <class Query>
Err SharedSurface::forward(char const* operation, Query query) const {
  Surface const* const master = findMaster(operation, 5);
  if (!master) return m_bConstructedOk ? ERR_FAILURE : ERR_BAD_ARGUMENTS;
  return query(*master);
}

static void clearVecs(double (*vecs)[3], int count) {
  if (vecs) std::fill_n(vecs[0], 3 * count, 0.0);
}

void SharedSurface::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  if (Surface const* const master = findMaster("evaluate", 8)) return master->evaluate(uv, P, D1, D2, N);
  // The caller can't see the failure: it gets zeros rather than what its variables held.
  if (P) std::fill_n(P, 3, 0.0);
  clearVecs(D1, 2);
  clearVecs(D2 ? D2[0] : nullptr, 4);
  if (N) std::fill_n(N, 3, 0.0);
}

bool SharedSurface::isParamCyclic(int index, double* period) const {
  if (Surface const* const master = findMaster("isParamCyclic", 8)) return master->isParamCyclic(index, period);
  if (period) *period = 0;
  return false;
}

bool SharedSurface::isParallelToVec(double const* vec) const {
  Surface const* const master = findMaster("isParallelToVec", 8);
  return master && master->isParallelToVec(vec);
}

bool SharedSurface::isSingularPoint(double const* uv, double (*D1)[3]) const {
  if (Surface const* const master = findMaster("isSingularPoint", 8)) return master->isSingularPoint(uv, D1);
  clearVecs(D1, 2);
  return false;
}

bool SharedSurface::addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& others) const {
  Surface const* const master = findMaster("addInnerVerticesForCutting", 8);
  return master && master->addInnerVerticesForCutting(plane, uvs, others);
}

Err SharedSurface::getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const {
  return forward("getPointPositionWithRespectToSurface",
                 [&](Surface const& master) { return master.getPointPositionWithRespectToSurface(pnt, state); });
}

Err SharedSurface::findSingularities(bool* found, Arr<UV>* pnts, bool includeExtension) const {
  return forward("findSingularities",
                 [&](Surface const& master) { return master.findSingularities(found, pnts, includeExtension); });
}

Err SharedSurface::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  return forward("projectPntToSurf", [&](Surface const& master) { return master.projectPntToSurf(pnt, uv, dist); });
}

Err SharedSurface::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  return forward("projectPntToSurfwGuess",
                 [&](Surface const& master) { return master.projectPntToSurfwGuess(pnt, uv, dist, guessUV); });
}

Err SharedSurface::projectVec(double const* uv, double const* vec, double* uvVec, double const (*D1)[3]) const {
  return forward("projectVec", [&](Surface const& master) { return master.projectVec(uv, vec, uvVec, D1); });
}

Err SharedSurface::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                                Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  return forward("projectCurve", [&](Surface const& master) {
    return master.projectCurve(curve, range, dir, tols, uvs, params, isArc, projected);
  });
}

Err SharedSurface::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  return forward("intersectTangentConeWithPlane",
                 [&](Surface const& master) { return master.intersectTangentConeWithPlane(uv, plane, out); });
}

Err SharedSurface::findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const {
  return forward("findSingularSilhouetteDir",
                 [&](Surface const& master) { return master.findSingularSilhouetteDir(uv, viewDir, uvDir); });
}

Err SharedSurface::isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const {
  return forward("isIsoparametricCurveLinear",
                 [&](Surface const& master) { return master.isIsoparametricCurveLinear(fixedIndex, value, linear); });
}

Err SharedSurface::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  return forward("getIsoLineDerivBound",
                 [&](Surface const& master) { return master.getIsoLineDerivBound(fixedIndex, value, order, bound); });
}

Err SharedSurface::createIsoparametricCurve(int varyingIndex, double start, double end, double value,
                                            Owner<GCurve>* out, bool exactOnly, TrfParam* origToFlipped,
                                            bool* exact) const {
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  return forward("createIsoparametricCurve", [&](Surface const& master) {
    return master.createIsoparametricCurve(varyingIndex, start, end, value, out, exactOnly, origToFlipped, exact);
  });
}

Err SharedSurface::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                               double value) const {
  return forward("getIsoparametricCurveLength", [&](Surface const& master) {
    return master.getIsoparametricCurveLength(start, end, varyingIndex, length, exact, value);
  });
}

Err SharedSurface::getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                               bool* straight) const {
  return forward("getMeshStep", [&](Surface const& master) {
    return master.getMeshStep(tolerance, maxAngle, useTessGrid, gridMode, steps, straight);
  });
}

Err SharedSurface::mayHaveConvexities(bool* may) const {
  return forward("mayHaveConvexities", [&](Surface const& master) { return master.mayHaveConvexities(may); });
}

Err SharedSurface::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  return forward("getVolume1Form", [&](Surface const& master) { return master.getVolume1Form(pnt, form); });
}

Err SharedSurface::getArea1Form(Owner<ParamOneForm>* form) const {
  return forward("getArea1Form", [&](Surface const& master) { return master.getArea1Form(form); });
}

// What would change the master for the other faces too

Err SharedSurface::transform(Trf const&, TrfUV*) {
  if (!m_bConstructedOk) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SharedSurface::transform.");
  return A_FAIL(ERR_UNSUPPORTED, 8, "Cannot transform a shared surface!");
}

Err SharedSurface::transformWithHints(Trf const&, bool, bool, double, TrfUV*) {
  if (!m_bConstructedOk) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SharedSurface::transformWithHints.");
  return A_FAIL(ERR_FAILURE, 8, "Cannot transform a shared surface!");
}

Owner<Surface> SharedSurface::offset(double, SurfaceOffsetOptions const*, Err* err, bool* hasMap, TrfUV* trf) const {
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if (!hasMap != !trf || !m_bConstructedOk) {
    if (err) *err = ERR_BAD_ARGUMENTS;
    return A_FAIL(nullptr, 8, "Invalid input for SharedSurface::offset.");
  }
  return A_FAIL(nullptr, 8,
                "SharedSurface::offset was called. An individual shared surface should not be offset, since that would "
                "affect other surfaces that share the same master surface.");
}

Owner<Surface> SharedSurface::offsetAccurateNearFace(double, Face const*, SurfaceOffsetOptions const*, bool* hasMap,
                                                     TrfUV* trf) const {
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if (!hasMap != !trf || !m_bConstructedOk)
    return A_FAIL(nullptr, 8, "Invalid input for SharedSurface::offsetAccurateNearFace.");
  return A_FAIL(nullptr, 8,
                "SharedSurface::offsetAccurateNearFace was called. An individual shared surface should not be offset, "
                "since that would affect other surfaces that share the same master surface.");
}

// Copies and dumps

Surface* SharedSurface::copyVirtual() const { return copyVirtual(/*copyEnvelope=*/true); }

Surface* SharedSurface::copyVirtual(bool copyEnvelope) const {
  if (!m_bConstructedOk) return A_FAIL(nullptr, 8, "Invalid input for SharedSurface::copy.");
  A_WARN(8,
         "SharedSurfaces were not meant to be copied. So analyze who is calling SharedSurface::copyVirtual and why it "
         "is called.");
  Owner<SharedSurface> copy(new SharedSurface(m_pGeom, m_sharedSurfInfoIdx));
  if (!copy->m_bConstructedOk) return A_FAIL(nullptr, 8, "Cannot create a new SharedSurface.");
  Envelope envelope;
  if (copyEnvelope && !getEnvelope(&envelope)) copy->updateEnvelopeForEnv(envelope);
  copy->setOrientFlag(getOrientFlag());
  return copy.release();
}

void SharedSurface::dump(ADumpContext& context) const {
  Surface const* const master = m_bConstructedOk ? getMasterSurface() : nullptr;
  context.printf("SharedSurf: m_pGeom=0x%p, m_sharedSurfInfoIdx=%d, m_bConstructedOk=%s\n", (void const*)m_pGeom,
                 m_sharedSurfInfoIdx, m_bConstructedOk ? "true" : "false");
  context.printf("Underlying surface (0x%x):\n", unsigned(reinterpret_cast<uintptr_t>(master)));
  if (!master) return A_WARN(8, "Cannot retrieve master surface or corrupt shared surface data.");
  master->dump(context);
}
