// Which vertices and curves of two profiles bound each side face of the blend between them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/VertexPair.h"

class BlendSection;
class CurveBlender;
class GCurve;

// Walks the connections of a blend in the order in which they go around it; around closed profiles it comes back to the first
// one before it is done. The blender must outlive it.
struct CurveBlenderIterator {
  void init(CurveBlender const* blender);  // only for a new iterator
  void next();

  Arr<Arr<int>> const* mpOrderedPairs = nullptr;
  bool mIsValid = false;
  int mVert1 = -1;     // of the bottom section
  int mVert2Idx = -1;  // in the list of that vertex
  int mVert2 = -1;     // of the top section
  bool mIsOpen = false;
  bool mIsDone = false;
  bool mHasWrapped = false;

 private:
  void finish();
};

// Side face k lies between the connections k and k + 1. The sections must outlive the blender.
class CurveBlender {
 public:
  // The pairs are those of extractOrderedVertexPairs.
  CurveBlender(BlendSection const* bottom, BlendSection const* top, Arr<Arr<int>> const& orderedPairs);

  int getNumFaces() const;
  bool hasOpenProfile() const;
  Err getBlendFaceVerts(int face, VertexPair* start, VertexPair* end) const;
  // Null for a side on which the face narrows to a vertex.
  Err getCurvesForFace(int face, GCurve const** bottomCurve, GCurve const** topCurve) const;
  Err getFirstTopVertex(int bottomVertex, int* topVertex) const;

  BlendSection const* mpSection1;
  BlendSection const* mpSection2;
  Arr<Arr<int>> mOrderedPairs;
  int mNumVertexPairs = 0;
};

// The curves of a side face between two connections; null for a side on which it narrows to a vertex.
void findCurvesBetween(BlendSection const& bottom, BlendSection const& top, VertexPair const& start,
                       VertexPair const& end, GCurve const** bottomCurve, GCurve const** topCurve);
