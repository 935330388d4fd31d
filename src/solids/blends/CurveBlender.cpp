/*
 * Derives the side faces of a blend from the ordered vertex connections between its two profiles.
 * The iterator walks the lists of connected top vertices, bottom vertex by bottom vertex, and a
 * face is the gap between two successive stops. The face count, the corner vertices and the curves
 * of a face follow from that walk.
 */
#include "solids/blends/CurveBlender.h"

#include "basalt/diagnostics/Reports.h"
#include "solids/blends/BlendSection.h"

static char const A_SOURCE[] = "CreateBlend";

void CurveBlenderIterator::init(CurveBlender const* blender) {
  mIsValid = false;
  if (!blender) {
    A_WARN(8, "Invalid input for CurveBlenderIterator::init.");
    return;
  }
  mpOrderedPairs = &blender->mOrderedPairs;
  mVert1 = mVert2Idx = 0;
  mVert2 = blender->mOrderedPairs[0][0];
  if (!blender->mpSection1 || !blender->mpSection2) return;
  mIsOpen = blender->hasOpenProfile();
  mIsValid = true;
}

void CurveBlenderIterator::finish() {
  mIsDone = true;
  mVert1 = mVert2Idx = mVert2 = -1;
}

// With the lists {0, 1} and {2} the stops are (0,0), (0,1), (1,2); closed profiles add (0,0) once
// more before the end. Each list must have an entry, as its first one is read without a check.
void CurveBlenderIterator::next() {
  if (!mIsValid || mIsDone) return;
  if (mHasWrapped) return finish();
  if (mVert2Idx + 1 < (*mpOrderedPairs)[mVert1].size()) {
    ++mVert2Idx;
  } else if (mVert1 + 1 < mpOrderedPairs->size()) {
    ++mVert1;
    mVert2Idx = 0;
  } else if (mIsOpen) {
    return finish();
  } else {
    mHasWrapped = true;
    mVert1 = mVert2Idx = 0;
  }
  mVert2 = (*mpOrderedPairs)[mVert1][mVert2Idx];
}

CurveBlender::CurveBlender(BlendSection const* bottom, BlendSection const* top, Arr<Arr<int>> const& orderedPairs)
    : mpSection1(bottom), mpSection2(top), mOrderedPairs(orderedPairs) {
  for (Arr<int> const& list : mOrderedPairs) mNumVertexPairs += list.size();
}

// Three connections bound three faces around closed profiles but two between open ones, where
// nothing joins the last to the first.
int CurveBlender::getNumFaces() const { return mNumVertexPairs - (hasOpenProfile() ? 1 : 0); }

bool CurveBlender::hasOpenProfile() const { return mpSection1->isOpen() || mpSection2->isOpen(); }

Err CurveBlender::getBlendFaceVerts(int face, VertexPair* start, VertexPair* end) const {
  if (!start || !end) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveBlender::getBlendFaceVerts");
  if (face < 0 || face >= getNumFaces()) return ERR_BAD_ARGUMENTS;
  CurveBlenderIterator it;
  it.init(this);
  for (int i = 0; i < face && !it.mIsDone; ++i) it.next();
  if (it.mIsDone) return ERR_FAILURE;
  *start = VertexPair(it.mVert1, it.mVert2);
  // For the last face of closed profiles this is the first connection again.
  it.next();
  if (it.mIsDone) return ERR_FAILURE;
  *end = VertexPair(it.mVert1, it.mVert2);
  return ERR_SUCCESS;
}

Err CurveBlender::getCurvesForFace(int face, GCurve const** bottomCurve, GCurve const** topCurve) const {
  if (!bottomCurve || !topCurve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveBlender::getCurvesForFace");
  if (face < 0 || face >= getNumFaces()) return ERR_BAD_ARGUMENTS;
  VertexPair start, end;
  if (getBlendFaceVerts(face, &start, &end)) return ERR_FAILURE;
  findCurvesBetween(*mpSection1, *mpSection2, start, end, bottomCurve, topCurve);
  return ERR_SUCCESS;
}

// Where a vertex has several partners, this takes the first. The index comes by value, so
// topVertex may point to the variable that supplied it.
Err CurveBlender::getFirstTopVertex(int bottomVertex, int* topVertex) const {
  if (bottomVertex < 0 || bottomVertex >= mOrderedPairs.size() || mOrderedPairs[bottomVertex].empty())
    return A_FAIL(ERR_FAILURE, 5, "Invalid bottom vertex index");
  *topVertex = mOrderedPairs[bottomVertex][0];
  return ERR_SUCCESS;
}

// A curve has the index of the vertex at which it starts. From (0,0) to (0,1) the bottom is null
// and the top is curve 0.
void findCurvesBetween(BlendSection const& bottom, BlendSection const& top, VertexPair const& start,
                       VertexPair const& end, GCurve const** bottomCurve, GCurve const** topCurve) {
  *bottomCurve = start.first() == end.first() ? nullptr : bottom.getCurve(start.first());
  *topCurve = start.second() == end.second() ? nullptr : top.getCurve(start.second());
}
