/*
 * Runs points, vectors and boxes through a chain of constituent maps, the output of one being the
 * input of the next. The factories start a chain with one constituent; appending and prepending
 * copy another chain and try to fuse the two constituents that meet. That keeps chains short, and
 * affine maps joined to affine ones remain a single map. The methods that map or extend refuse an
 * empty chain. Mapping works on local values and stores the result only after the last constituent
 * has succeeded.
 */
#include "surfaces/parameters/SurfParamTrf.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/parameters/SurfParamTrfConstituent.h"

static char const A_SOURCE[] = "SurfParamTrf";

A_CLASS_NO_FACTORY(SurfParamTrf)

// A determinant is small also when a large domain is mapped onto a small one: then the shape of the map decides.
bool trfUVIsSingular(TrfUV const& trfUV) {
  // A determinant above DOUBLE_EPS settles the matter at once; the remaining tests are for small
  // ones.
  double const det = std::abs(trfUV.determinant());
  if (det > DOUBLE_EPS) return false;
  double const a = std::max(std::abs(trfUV.m_u.u), std::abs(trfUV.m_u.v));
  double const b = std::max(std::abs(trfUV.m_v.u), std::abs(trfUV.m_v.v));
  double const largest = std::max(a, b);
  // Compares the determinant with the square of the largest entry, which cancels a common scale.
  // Scaling u and v by a small s gives det = s * s and largest = s, so the map passes as long as s
  // itself exceeds DOUBLE_EPS. Columns (1, 1) and (1, 1) give det = 0 against DOUBLE_EPS and are
  // singular. The negated forms make a NaN determinant count as singular.
  if (!(a > DOUBLE_EPS) || !(b > DOUBLE_EPS) || !(largest * largest * DOUBLE_EPS <= det)) return true;
  // The map is reported but accepted: the answer is false, not singular.
  return A_FAIL(false, 5,
                "trfUVIsSingular: nearly singular TrfUV, possibly due to a surface with large parameter domain being "
                "converted to a surface with a small domain.");
}

SurfParamTrf::SurfParamTrf() = default;
SurfParamTrf::~SurfParamTrf() = default;

namespace {

bool isAffineIdentity(SurfParamTrfConstituent const& constituent) {
  // The type has to be tested first, as it is what makes the cast valid.
  return constituent.trfType() == 0 && static_cast<SurfParamTrfConstituentAffine const&>(constituent).isIdentity();
}

}

Owner<SurfParamTrf> SurfParamTrf::create(TrfUV const& trfUV) {
  // Tested before the constituent is made, because its factory returns null for a singular map and
  // that null would end up in the chain.
  if (trfUVIsSingular(trfUV)) return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrf::create - trfUV is singular.");
  Owner<SurfParamTrf> result(new SurfParamTrf);
  result->m_constituents.append(SurfParamTrfConstituent::create(&trfUV));
  return result;
}

Owner<SurfParamTrf> SurfParamTrf::create(SurfCoordinateTrf const& first, SurfCoordinateTrf const& second, bool swap) {
  // Two affine coordinate maps come back as one affine constituent, which later merges can fuse.
  Owner<SurfParamTrfConstituent> constituent = SurfParamTrfConstituent::create(&first, &second, swap);
  if (!constituent) return nullptr;
  Owner<SurfParamTrf> result(new SurfParamTrf);
  result->m_constituents.append(std::move(constituent));
  return result;
}

Owner<SurfParamTrf> SurfParamTrf::createIdentity() { return create(TrfUV()); }

Owner<SurfParamTrf> SurfParamTrf::copy() const {
  if (m_constituents.empty()) return A_FAIL(nullptr, 8, "Invalid input for SurfParamTrf::copy().");
  Owner<SurfParamTrf> result(new SurfParamTrf);
  for (int i = 0; i < m_constituents.size(); ++i) {
    // Each constituent is cloned, so the two chains share nothing; on failure the partly filled
    // result is dropped.
    Owner<SurfParamTrfConstituent> constituent = m_constituents[i]->copy();
    if (!constituent) return A_FAIL(nullptr, 8, "SurfParamTrf::copy() cannot copy a constituent transform.");
    result->m_constituents.append(std::move(constituent));
  }
  return result;
}

// The size test comes first and protects the index; an empty chain is not affine.
bool SurfParamTrf::isAffine() const { return m_constituents.size() == 1 && m_constituents[0]->trfType() == 0; }

Err SurfParamTrf::appendSurfParamTrf(SurfParamTrf const& other) {
  // Without a constituent of its own this chain has no seam, and the index computed for it would
  // be -1.
  if (m_constituents.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrf::appendSurfParamTrf.");
  return prependOrAppendSurfParamTrf(other, false);
}

Err SurfParamTrf::prependSurfParamTrf(SurfParamTrf const& other) {
  if (m_constituents.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrf::prependSurfParamTrf.");
  return prependOrAppendSurfParamTrf(other, true);
}

// At the seam the two neighbouring constituents become one where they can. All copies are made first, so that a failure
// leaves this chain as it was, and other may be this chain.
Err SurfParamTrf::prependOrAppendSurfParamTrf(SurfParamTrf const& other, bool prepend) {
  // Read before anything is inserted, since other may be this chain and would grow.
  int const count = other.m_constituents.size();
  if (count == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrf::prependOrAppendSurfParamTrf.");
  OwnerArr<SurfParamTrfConstituent> copies;
  for (int i = 0; i < count; ++i) {
    Owner<SurfParamTrfConstituent> constituent = other.m_constituents[i]->copy();
    if (!constituent)
      return A_FAIL(ERR_FAILURE, 8, "SurfParamTrf::prependOrAppendSurfParamTrf cannot copy a transform.");
    copies.append(std::move(constituent));
  }

  // Appending [c, d] to [a, b] brings b and c together: seam 1, theirSeam 0. Prepending it brings
  // d and a together: seam 0, theirSeam 1.
  int const seam = prepend ? 0 : m_constituents.size() - 1, theirSeam = prepend ? count - 1 : 0;
  // Zero means that the copy at the seam has been absorbed and must not be inserted again; after
  // any other answer it stays as a separate constituent.
  if (!mergeConstituentTransforms(m_constituents.slot(seam), *copies[theirSeam], prepend)) copies.remove(theirSeam);
  // When prepending, copy i goes to index i, which keeps their order: c and d before a give [c, d,
  // a].
  for (int i = 0; i < copies.size(); ++i)
    m_constituents.insert(prepend ? i : m_constituents.size(), std::move(copies.slot(i)));
  return ERR_SUCCESS;
}

// Tries three ways in turn: mine absorbs other, other is an identity and can be dropped, or mine
// is an identity and is replaced by a copy of other. Otherwise mine is left as it was.
Err SurfParamTrf::mergeConstituentTransforms(Owner<SurfParamTrfConstituent>& mine, SurfParamTrfConstituent const& other,
                                             bool prepend) {
  if (!mine) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrf::mergeConstituentTransforms.");
  if (!mine->prependOrAppend(other, prepend) || isAffineIdentity(other)) return ERR_SUCCESS;
  if (!isAffineIdentity(*mine)) return ERR_NOT_APPLICABLE;
  Owner<SurfParamTrfConstituent> replacement = other.copy();
  // Not fatal: the caller then inserts its own copy beside the identity, which maps the same way.
  if (!replacement) return ERR_NOT_APPLICABLE;
  mine = std::move(replacement);
  return ERR_SUCCESS;
}

Err SurfParamTrf::transformSurfParamSpacePoint(UV const& in, UV& out) const {
  // Copied before out is cleared, so in and out may be the same object.
  UV pnt = in;
  out = UV();
  if (m_constituents.empty()) return A_FAIL(ERR_FAILURE, 8, "Invalid SurfParamTrf object.");
  for (int i = 0; i < m_constituents.size(); ++i)
    if (m_constituents[i]->transformSurfParamSpacePoint(pnt, pnt)) return ERR_FAILURE;
  out = pnt;
  return ERR_SUCCESS;
}

Err SurfParamTrf::transformSurfParamSpaceVec(UV const& pnt, UV const& vec, UV& outPnt, UV& outVec) const {
  UV mapped = pnt, mappedVec = vec;
  outPnt = outVec = UV();
  if (m_constituents.empty()) return A_FAIL(ERR_FAILURE, 8, "Invalid SurfParamTrf object.");
  // The point travels along with the vector, because the derivative of a constituent that is not
  // affine depends on where it is taken.
  for (int i = 0; i < m_constituents.size(); ++i)
    if (m_constituents[i]->transformSurfParamSpaceVec(mapped, mappedVec, mapped, mappedVec)) return ERR_FAILURE;
  outPnt = mapped;
  outVec = mappedVec;
  return ERR_SUCCESS;
}

Err SurfParamTrf::transformUVDomainIfPossible(Envelope const& in, Envelope* out) const {
  if (!in.isSet() || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfParamTrf::transformUVDomainIfPossible.");
  Envelope mapped = in;
  // When in and out are the same box it is not unset, and so it keeps its old value if a
  // constituent fails.
  if (out != &in) out->unset();
  if (m_constituents.empty()) return A_FAIL(ERR_FAILURE, 8, "Invalid SurfParamTrf object.");
  for (int i = 0; i < m_constituents.size(); ++i)
    if (Err const err = m_constituents[i]->transformUVDomainIfPossible(mapped, &mapped))
      return err == ERR_NOT_APPLICABLE ? ERR_NOT_APPLICABLE : ERR_FAILURE;
  *out = mapped;
  return ERR_SUCCESS;
}
