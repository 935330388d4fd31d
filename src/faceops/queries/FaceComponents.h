// The disjoint pieces of a face, each an outer loop with its holes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "topology/PntWithinState.h"

class Edge;
class EdgeLoop;
class Envelope;
class Face;
struct TriInputBndInfo;

// Each counter-clockwise loop is a component, each clockwise one a hole of the innermost component around it. The face
// keeps its loops and must not change meanwhile.
class FaceComponents {
 public:
  // ERR_BAD_ARGUMENTS for a face without outer loops, and when a hole lies in none of several.
  explicit FaceComponents(Face const* face, Err* err = nullptr);
  FaceComponents(FaceComponents const& o) = default;
  FaceComponents& operator=(FaceComponents const& o) = default;
  FaceComponents(FaceComponents&& o) noexcept;             // leaves empty arrays behind
  FaceComponents& operator=(FaceComponents&& o) noexcept;  // exchanges the arrays

  Face const* getFace() const { return m_pFace; }
  int numComponents() const { return m_numComponents; }
  Arr<EdgeLoop const*> const& getCCWLoops() const { return m_ccwLoops; }  // of component 0, 1, ...
  Arr<EdgeLoop const*> const& getCWLoops() const { return m_cwLoops; }

  // The outer loop around a hole, which is given by its index among all holes of the face.
  Err getContainingCCWLoop(int cwLoopIdx, EdgeLoop const** ccwLoop) const;
  Err getEnvelopeForComponent(int compIdx, Envelope* env) const;
  // Either output may be null.
  Err getLoopsForComponent(int compIdx, EdgeLoop const** ccwLoop, Arr<EdgeLoop const*>* cwLoops) const;

  // The boundary in (u, v) for triangulation: the outer loop's points, then those of each hole. numPntsInLoop tells the
  // length of each run.
  //
  // useGraphicsPnts takes the points of a level of detail, else every bndPntIncrement-th stored point. ERR_NONE_FOUND with
  // skipSubPixelLoops: the component is too small to be seen. When the loop sizes in bndInfo differ from numPntsInLoop,
  // points were taken out and bndInfo is void.
  Err getUVsForOneFaceComponent(int compIdx, int bndPntIncrement, bool useGraphicsPnts, int lodLevel,
                                bool skipSubPixelLoops, bool gatherFlag, Arr<int>* numPntsInLoop, Arr<double[2]>* uvs,
                                TriInputBndInfo* bndInfo) const;

  // tol is a length on the surface. With usePolygons the stored points alone decide, and tol is one in (u, v).
  Err isPntWithinComponent(int compIdx, double const uv[2], double tol, PntWithinState* state, bool usePolygons,
                           bool ignoreCWLoops) const;

 protected:
  void clear();

 private:
  bool isComponent(int compIdx) const { return compIdx >= 0 && compIdx < m_numComponents; }
  Err placeHoles();

  Face const* m_pFace = nullptr;
  Arr<EdgeLoop const*> m_ccwLoops;
  Arr<EdgeLoop const*> m_cwLoops;
  Arr<int> m_containingLoopIdx;  // of each clockwise loop; -1 in no component, under a debug mode only
  int32_t m_numComponents = 0;
};

// Walks the edges of one component: the outer loop's, then those of each hole.
class ConstFaceCompEdgeIter {
 public:
  Err init(FaceComponents const* comps, int compIdx);
  void increment();
  bool isDone() const;

  Edge const* m_pCurEdge = nullptr;

 private:
  Face const* m_pFace = nullptr;
  EdgeLoop const* m_pCCWLoop = nullptr;
  Arr<EdgeLoop const*> m_cwLoops;
  int m_cwLoopIdx = -1;  // -1: on the outer loop
};
