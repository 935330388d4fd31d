#include "surfaces/parameters/SurfParamTrfConstituent.h"

#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"

static char const A_SOURCE[] = "SurfParamTrf";

A_CLASS_NO_FACTORY(SurfParamTrfConstituent)
A_CLASS_NO_FACTORY(SurfParamTrfConstituentAffine)
A_CLASS_NO_FACTORY(SurfParamTrfConstituentByCoordinate)

namespace {

Err refuse(char const* operation) {
  A_WARN(8, "Invalid input for %s.", operation);
  return ERR_BAD_ARGUMENTS;
}

}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::create(TrfUV const* trfUV) {
  if (!trfUV || trfUVIsSingular(*trfUV)) {
    refuse("SurfParamTrfConstituent::create");
    return nullptr;
  }
  return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(trfUV));
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::createIdentity() {
  TrfUV const identity;
  return create(&identity);
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::create(SurfCoordinateTrf const* first,
                                                               SurfCoordinateTrf const* second, bool swap) {
  if (!first || !second) {
    refuse("SurfParamTrfConstituent::create");
    return nullptr;
  }
  if (first->trfType() == 0 && second->trfType() == 0) {
    TrfUV trf;
    if (trf.setFromTrfParams(static_cast<SurfCoordinateTrfAffine const*>(first)->getMap(),
                             static_cast<SurfCoordinateTrfAffine const*>(second)->getMap(), swap))
      return nullptr;
    return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(&trf));
  }
  bool ok = false;
  Owner<SurfParamTrfConstituent> result(new SurfParamTrfConstituentByCoordinate(first, second, swap, &ok));
  if (ok) return result;
  A_WARN(8, "SurfParamTrfConstituent::create cannot create a SurfParamTrfConstituentByCoordinate.");
  return nullptr;
}

Err SurfParamTrfConstituent::prependOrAppend(SurfParamTrfConstituent const&, bool) { return ERR_NOT_APPLICABLE; }

Owner<SurfParamSpaceCurve> SurfParamTrfConstituent::transformSurfParamSpaceCurve(SurfParamSpaceCurve const*) const {
  return nullptr;
}

SurfParamTrfConstituentAffine::SurfParamTrfConstituentAffine(TrfUV const* trfUV) {
  if (trfUV) m_trf = *trfUV;
  m_isValid = trfUV && !trfUVIsSingular(*trfUV);
  if (!m_isValid) refuse("SurfParamTrfConstituentAffine constructor");
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituentAffine::copy() const {
  if (m_isValid) return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(&m_trf));
  A_WARN(8, "Invalid SurfParamTrfConstituentAffine.");
  return nullptr;
}

Err SurfParamTrfConstituentAffine::prependOrAppend(SurfParamTrfConstituent const& other, bool prepend) {
  if (!m_isValid) return refuse("SurfParamTrfConstituentAffine::prependOrAppend");
  if (other.trfType() != 0) return ERR_NOT_APPLICABLE;
  TrfUV const& theirs = static_cast<SurfParamTrfConstituentAffine const&>(other).m_trf;
  if (prepend)
    TrfUV::concatTrfUV(m_trf, theirs, &m_trf);
  else
    TrfUV::concatTrfUV(theirs, m_trf, &m_trf);
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentAffine::transformSurfParamSpacePoint(UV const& in, UV& out) const {
  if (!m_isValid) return refuse("SurfParamTrfConstituentAffine::transformSurfParamSpacePoint");
  UV pnt = in;
  if (Err const err = m_trf.transformPoint(pnt)) return err;
  out = pnt;
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentAffine::transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt,
                                                              UV& outVec) const {
  if (!m_isValid) return refuse("SurfParamTrfConstituentAffine::transformSurfParamSpaceVec");
  UV mappedVec = vec;
  m_trf.transformVector(mappedVec);
  if (Err const err = transformSurfParamSpacePoint(pnt, outPnt)) return err;
  outVec = mappedVec;
  return ERR_SUCCESS;
}

Owner<SurfParamSpaceCurve> SurfParamTrfConstituentAffine::transformSurfParamSpaceCurve(
    SurfParamSpaceCurve const* curve) const {
  if (m_isValid && curve) return curve->transform(m_trf);
  refuse("SurfParamTrfConstituentAffine::transformSurfParamSpaceCurve");
  return nullptr;
}

Err SurfParamTrfConstituentAffine::transformUVDomainIfPossible(Envelope const& in, Envelope* out) const {
  if (!m_isValid || !out) return refuse("SurfParamTrfConstituentAffine::transformUVDomainIfPossible");
  return ::transformUVDomainIfPossible(m_trf, in, out);
}

SurfParamTrfConstituentByCoordinate::SurfParamTrfConstituentByCoordinate(SurfCoordinateTrf const* first,
                                                                         SurfCoordinateTrf const* second, bool swap,
                                                                         bool* ok)
    : m_swap(swap) {
  if (ok) *ok = false;
  if (first && second && ok) {
    m_first = first->copy();
    m_second = second->copy();
  }
  m_isValid = m_first && m_second;
  if (m_isValid)
    *ok = true;
  else
    refuse("SurfParamTrfConstituentByCoordinate constructor");
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituentByCoordinate::copy() const {
  if (!m_isValid) {
    refuse("SurfParamTrfConstituentByCoordinate::copy");
    return nullptr;
  }
  bool ok = false;
  Owner<SurfParamTrfConstituent> result(
      new SurfParamTrfConstituentByCoordinate(m_first.get(), m_second.get(), m_swap, &ok));
  if (ok) return result;
  A_WARN(8, "SurfParamTrfConstituentByCoordinate::copy cannot copy the SurfCoordinateTrfs.");
  return nullptr;
}

Err SurfParamTrfConstituentByCoordinate::transformSurfParamSpacePoint(UV const& in, UV& out) const {
  if (!m_isValid) return refuse("SurfParamTrfConstituentByCoordinate::transformSurfParamSpacePoint");
  UV mapped;
  if (m_first->transformSurfCoord(in.u, &mapped.u) || m_second->transformSurfCoord(in.v, &mapped.v)) return ERR_FAILURE;
  if (m_swap) std::swap(mapped.u, mapped.v);
  out = mapped;
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt,
                                                                    UV& outVec) const {
  if (!m_isValid) return refuse("SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceVec");
  UV mapped, mappedVec;
  if (m_first->transformSurfVec(pnt.u, vec.u, &mapped.u, &mappedVec.u) ||
      m_second->transformSurfVec(pnt.v, vec.v, &mapped.v, &mappedVec.v))
    return ERR_FAILURE;
  if (m_swap) {
    std::swap(mapped.u, mapped.v);
    std::swap(mappedVec.u, mappedVec.v);
  }
  outPnt = mapped;
  outVec = mappedVec;
  return ERR_SUCCESS;
}

// Only an isoline stays straight, and it is the line between its mapped ends.
Owner<SurfParamSpaceCurve> SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceCurve(
    SurfParamSpaceCurve const* curve) const {
  if (!m_isValid || !curve) {
    refuse("SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceCurve");
    return nullptr;
  }
  int which = 0;
  double value = 0, range[2];
  if (!curve->isIsoparametric(&which, &value, DOUBLE_EPS) || curve->getEndParams(range)) return nullptr;
  XYZ ends[2];
  for (int i = 0; i < 2; ++i) {
    UV pnt;
    curve->evaluate(false, range[i], &pnt);
    if (transformSurfParamSpacePoint(pnt, pnt)) return nullptr;
    ends[i] = XYZ(pnt.u, pnt.v, 0);
  }
  return SurfParamSpaceCurve::createFrom3DCurve(GLine(ends[0], ends[1]));
}

// Both maps are monotone, so that corners go to corners.
Err SurfParamTrfConstituentByCoordinate::transformUVDomainIfPossible(Envelope const& in, Envelope* out) const {
  double corners[2][2];
  if (!m_isValid || !out || in.getCorners(corners))
    return refuse("SurfParamTrfConstituentByCoordinate::transformUVDomainIfPossible");
  Envelope mapped;
  for (double* corner : corners) {
    UV pnt;
    if (transformSurfParamSpacePoint(UV(corner), pnt)) return ERR_FAILURE;
    mapped.updateEnvelopeForPnt(pnt);
  }
  *out = mapped;
  return ERR_SUCCESS;
}
