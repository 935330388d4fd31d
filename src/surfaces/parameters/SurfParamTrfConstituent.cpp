/*
 * Implements the links of a parameter map in two kinds: one affine in u and v together, the other
 * with a separate map for each coordinate and an optional swap. The factories choose between them
 * and turn a pair of affine coordinate maps into the first kind. Constructors record in m_isValid
 * whether their input was usable, and the methods that copy, map or merge refuse to work without
 * it. Points and vectors are computed in locals and stored at the end, so input and output may be
 * the same object, which SurfParamTrf relies on.
 */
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

Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::create(TrfUV const* trfUV) {
  if (!trfUV || trfUVIsSingular(*trfUV))
    return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrfConstituent::create.");
  return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(trfUV));
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::createIdentity() {
  TrfUV const identity;
  return create(&identity);
}

// Two affine maps are folded into one TrfUV, which can be fused with its neighbours and can map
// more than isolines exactly. As soon as one of them is of another type, both are kept as separate
// coordinate maps.
Owner<SurfParamTrfConstituent> SurfParamTrfConstituent::create(SurfCoordinateTrf const* first,
                                                               SurfCoordinateTrf const* second, bool swap) {
  if (!first || !second) return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrfConstituent::create.");
  if (first->trfType() == 0 && second->trfType() == 0) {
    TrfUV trf;
    // The type test above is what allows these casts. A nonzero result means that no TrfUV could
    // be formed, and null is returned without a report.
    if (trf.setFromTrfParams(static_cast<SurfCoordinateTrfAffine const*>(first)->getMap(),
                             static_cast<SurfCoordinateTrfAffine const*>(second)->getMap(), swap))
      return nullptr;
    return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(&trf));
  }
  bool ok = false;
  Owner<SurfParamTrfConstituent> result(new SurfParamTrfConstituentByCoordinate(first, second, swap, &ok));
  // The constructor can tell of a failed copy only through ok; when it does, result is destroyed
  // on the way out.
  if (ok) return result;
  return A_FAIL(nullptr, 8, "SurfParamTrfConstituent::create cannot create a SurfParamTrfConstituentByCoordinate.");
}

// The answer for a kind that cannot absorb a neighbour. SurfParamTrf then keeps both constituents
// unless one is an affine identity.
Err SurfParamTrfConstituent::prependOrAppend(SurfParamTrfConstituent const&, bool) { return ERR_NOT_APPLICABLE; }

// Null says that this kind has no exact image of a curve to offer; the two kinds below override
// it.
Owner<SurfParamSpaceCurve> SurfParamTrfConstituent::transformSurfParamSpaceCurve(SurfParamSpaceCurve const*) const {
  return nullptr;
}

SurfParamTrfConstituentAffine::SurfParamTrfConstituentAffine(TrfUV const* trfUV) {
  if (trfUV) m_trf = *trfUV;
  // A singular map is stored but marked invalid, and the flag is what keeps the methods below from
  // using it.
  m_isValid = trfUV && !trfUVIsSingular(*trfUV);
  if (!m_isValid) A_WARN(8, "Invalid input for SurfParamTrfConstituentAffine constructor.");
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituentAffine::copy() const {
  if (m_isValid) return Owner<SurfParamTrfConstituent>(new SurfParamTrfConstituentAffine(&m_trf));
  return A_FAIL(nullptr, 8, "Invalid SurfParamTrfConstituentAffine.");
}

// Fuses other into this map in place, so the chain does not grow. Only affine maps can be combined
// in this way.
Err SurfParamTrfConstituentAffine::prependOrAppend(SurfParamTrfConstituent const& other, bool prepend) {
  if (!m_isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrfConstituentAffine::prependOrAppend.");
  if (other.trfType() != 0) return ERR_NOT_APPLICABLE;
  TrfUV const& theirs = static_cast<SurfParamTrfConstituentAffine const&>(other).m_trf;
  // The map applied last is the first argument. With u -> 2u here and u -> u + 1 in other,
  // prepending gives 2(u + 1) and appending gives 2u + 1, that is 8 and 7 for u = 3. m_trf is both
  // an input and the output, so concatTrfUV has to allow that.
  if (prepend)
    TrfUV::concatTrfUV(m_trf, theirs, &m_trf);
  else
    TrfUV::concatTrfUV(theirs, m_trf, &m_trf);
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentAffine::transformSurfParamSpacePoint(UV const& in, UV& out) const {
  if (!m_isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfParamTrfConstituentAffine::transformSurfParamSpacePoint.");
  // transformPoint works in place, so it gets a copy; on an error out is left untouched.
  UV pnt = in;
  if (Err const err = m_trf.transformPoint(pnt)) return err;
  out = pnt;
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentAffine::transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt,
                                                              UV& outVec) const {
  if (!m_isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrfConstituentAffine::transformSurfParamSpaceVec.");
  // An affine map treats a vector alike at all points, so pnt is needed only for outPnt. The
  // vector is read before outPnt is written, in case they are the same object.
  UV mappedVec = vec;
  m_trf.transformVector(mappedVec);
  if (Err const err = transformSurfParamSpacePoint(pnt, outPnt)) return err;
  outVec = mappedVec;
  return ERR_SUCCESS;
}

Owner<SurfParamSpaceCurve> SurfParamTrfConstituentAffine::transformSurfParamSpaceCurve(
    SurfParamSpaceCurve const* curve) const {
  // The curve decides whether it can take the map, and null may simply mean that its kind cannot.
  if (m_isValid && curve) return curve->transform(m_trf);
  return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrfConstituentAffine::transformSurfParamSpaceCurve.");
}

Err SurfParamTrfConstituentAffine::transformUVDomainIfPossible(Envelope const& in, Envelope* out) const {
  if (!m_isValid || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfParamTrfConstituentAffine::transformUVDomainIfPossible.");
  // The leading :: selects the free function. Without it the name would find this member, which
  // takes two arguments, and the call would not compile.
  return ::transformUVDomainIfPossible(m_trf, in, out);
}

SurfParamTrfConstituentByCoordinate::SurfParamTrfConstituentByCoordinate(SurfCoordinateTrf const* first,
                                                                         SurfCoordinateTrf const* second, bool swap,
                                                                         bool* ok)
    : m_swap(swap) {
  // Cleared first, so that each way to fail leaves false behind.
  if (ok) *ok = false;
  // Without ok nothing is copied and the object stays invalid; that is why *ok can be written
  // below with no further test. The coordinate maps are cloned, and the caller keeps its own.
  if (first && second && ok) {
    m_first = first->copy();
    m_second = second->copy();
  }
  m_isValid = m_first && m_second;
  if (m_isValid)
    *ok = true;
  else
    A_WARN(8, "Invalid input for SurfParamTrfConstituentByCoordinate constructor.");
}

Owner<SurfParamTrfConstituent> SurfParamTrfConstituentByCoordinate::copy() const {
  if (!m_isValid) return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrfConstituentByCoordinate::copy.");
  bool ok = false;
  // The constructor clones both coordinate maps again, so the copy shares none of them with this
  // object.
  Owner<SurfParamTrfConstituent> result(
      new SurfParamTrfConstituentByCoordinate(m_first.get(), m_second.get(), m_swap, &ok));
  if (ok) return result;
  return A_FAIL(nullptr, 8, "SurfParamTrfConstituentByCoordinate::copy cannot copy the SurfCoordinateTrfs.");
}

Err SurfParamTrfConstituentByCoordinate::transformSurfParamSpacePoint(UV const& in, UV& out) const {
  if (!m_isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfParamTrfConstituentByCoordinate::transformSurfParamSpacePoint.");
  UV mapped;
  if (m_first->transformSurfCoord(in.u, &mapped.u) || m_second->transformSurfCoord(in.v, &mapped.v)) return ERR_FAILURE;
  // first takes u and second takes v whatever the swap; only the results change places. With
  // first(u) = 2u + 1, second(v) = 3v and swap, (1, 2) gives 3 and 6 and ends as (6, 3).
  if (m_swap) std::swap(mapped.u, mapped.v);
  out = mapped;
  return ERR_SUCCESS;
}

Err SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt,
                                                                    UV& outVec) const {
  if (!m_isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceVec.");
  UV mapped, mappedVec;
  // Each coordinate map gets its own component of the point and of the vector, as neither depends
  // on the other coordinate.
  if (m_first->transformSurfVec(pnt.u, vec.u, &mapped.u, &mappedVec.u) ||
      m_second->transformSurfVec(pnt.v, vec.v, &mapped.v, &mappedVec.v))
    return ERR_FAILURE;
  // Point and vector are swapped together; otherwise the vector's components would belong to the
  // wrong axes.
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
  if (!m_isValid || !curve)
    return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrfConstituentByCoordinate::transformSurfParamSpaceCurve.");
  int which = 0;
  double value = 0, range[2];
  // A curve that is not an isoline gets null without a report, since this is an ordinary answer.
  // With u fixed at 2, first(2) is one number, say 5, and if second takes 0 to 0 and 1 to 4, the
  // stretch from v = 0 to 1 becomes the line from (5, 0) to (5, 4). Points between the ends need
  // not keep their relative parameter, because second may be uneven.
  if (!curve->isIsoparametric(&which, &value, DOUBLE_EPS) || curve->getEndParams(range)) return nullptr;
  XYZ ends[2];
  for (int i = 0; i < 2; ++i) {
    UV pnt;
    curve->evaluate(false, range[i], &pnt);
    if (transformSurfParamSpacePoint(pnt, pnt)) return nullptr;
    ends[i] = XYZ(pnt.u, pnt.v, 0);
  }
  // The factory copies the temporary line, so nothing refers to it afterwards.
  return SurfParamSpaceCurve::createFrom3DCurve(GLine(ends[0], ends[1]));
}

// Both maps are monotone, so that corners go to corners.
Err SurfParamTrfConstituentByCoordinate::transformUVDomainIfPossible(Envelope const& in, Envelope* out) const {
  double corners[2][2];
  // The pointer is tested before getCorners, whose nonzero result refuses a box without usable
  // corners.
  if (!m_isValid || !out || in.getCorners(corners))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfParamTrfConstituentByCoordinate::transformUVDomainIfPossible.");
  // Grown from the mapped corners instead of filled in directly, because a falling map reverses
  // their order: with u -> 1 - u, corners (0, 0) and (1, 1) become (1, 0) and (0, 1), which still
  // span the box from 0 to 1 in both directions. A swap also leaves a box, so ERR_NOT_APPLICABLE
  // is not needed here.
  Envelope mapped;
  for (double* corner : corners) {
    UV pnt;
    if (transformSurfParamSpacePoint(UV(corner), pnt)) return ERR_FAILURE;
    mapped.updateEnvelopeForPnt(pnt);
  }
  *out = mapped;
  return ERR_SUCCESS;
}
