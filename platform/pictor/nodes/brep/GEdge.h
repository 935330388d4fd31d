// Edges, with their points and the loops they form.
#pragma once

#include "basalt/Codes.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "pictor/nodes/brep/GEdgeBase.h"
#include "pictor/nodes/brep/GEdgeLoop.h"

enum : uint8_t { EF_FLIPPED = 1, EF_FIRST = 2, EF_LAST = 4, EF_ARC = 8, EF_MARK = 16 };

// The curve where two faces meet, or the free border of one, as a run of points.
//
// "Stored order" is the order in which the edge keeps its points. It runs in the loop of a face in stored order exactly
// when it is not flipped and the face is on side 0, or flipped and the face on side 1; see runsWithLoop. A seam has the
// same face on both sides; there side 0 wins: it stands in one ring, through its side-0 links.
class GEdge : public GEdgeBase {
  A_RUNTIME(GEdge, GEdgeBase)

  // Not owned. May dangle while a body is taken apart: compare, don't follow.
  GFace* m_face[2] = {nullptr, nullptr};
  GEdgeBase* m_next[2] = {nullptr, nullptr};
  GEdgeBase* m_prev[2] = {nullptr, nullptr};
  Arr<EdgePnt> m_pnts;  // those between the first and the last
  EdgePnt m_first, m_last;
  uint8_t m_edgeFlags = 0;

  GEdge();
  ~GEdge() override;  // does not unlink: a copy may have links that its neighbours don't return
  GNodeType getGNodeType() const override;
  void internalAllocViewSpecificData() const override;
  void internalFreeViewSpecificData() const override;
  void* getViewSpecificData() const override;
  bool isLoop() const override;
  void setNext(GEdgeBase* node, GFace* face) override;
  void setPrev(GEdgeBase* node, GFace* face) override;

  // These need surfaces and belong to the derived edge. Here they answer ERR_FAILURE.
  virtual Err projectPnt(double const* xyz, double* t, EdgePnt* pnt, double* dist) const;
  virtual Err projectUVPnt(GFace const* face, double const* uv, double* t, double* dist,
                           EdgeProjectPntCurveCacheInfo* cache) const;
  virtual Err evalxyz(double t, double* xyz, double* d1, double* d2) const;  // stored order
  virtual Err evalRefinedUVDirs(double t, EdgePnt const& pnt, EdgePntVec* out, bool keepChordDir) const;
  virtual Err evalRefinedDir(double t, EdgePnt const* pnt, int side, double* dir, EdgePntVec* vec, bool* refined) const;
  virtual Err findExtremaInDirection(double const* dir, TessEpsCntrl const& eps, double* range,
                                     double const* origin) const;

 private:
  virtual Err evalRefinedEdgePointForGraphics(double* uv0, double* uv1, double* duv0, double* duv1) const;

 public:
  // Points.
  int numPnts() const {
    if (!(m_edgeFlags & EF_FIRST)) return 0;
    return m_edgeFlags & EF_LAST ? m_pnts.size() + 2 : 1;
  }
  EdgePnt const& getPnt(int i) const {  // an index outside the run is a dbgStop
    int const n = numPnts();
    return i == 0 && n > 0 ? m_first : i == n - 1 && i > 0 ? m_last : m_pnts[i - 1];
  }
  EdgePnt& getPnt(int i) { return const_cast<EdgePnt&>(std::as_const(*this).getPnt(i)); }
  void getEdgePnts(bool, Arr<EdgePnt>* out) const;  // stored order, whatever the flag says
  void getEdgePnts(Arr<EdgePnt>* out) const;
  EdgePnt const& getEdgePntAlongFaceLoop(GFace const* face, int i) const;  // i counted as the edge runs in that loop
  // A stored point in space. Side -1, or a side without a face: from the face that is there.
  Err getEdgePntXyz(int i, int side, double xyz[3]) const;
  Err getEdgePntXyz(int i, double xyz[3]) const;
  Err getEndsXyz(double start[3], double end[3]) const;  // stored order
  Err evaluatePnts(Arr<double[3]>* out) const;           // all stored points
  // The point at t0, the stored points strictly between, the point at t1; t0 > t1 runs backwards.
  Err evaluatePnts(double t0, double t1, Arr<double[3]>* out) const;
  int appendPnts2(Arr<double[2]>* uvs, bool reversed, int lod, int side) const;  // all stored points; how many
  double approxLength() const;  // of the polyline through the stored points, in space
  // In place, all points or none. Clears EF_ARC: a caller that knows better puts it back.
  Err transformEdgePnts(int side, TrfUV const& trf);
  // Turns the points round and toggles flipped, so that every loop runs as before.
  Err reverseParametrization();

  // The stored run as a smooth curve over 0 to 1, point i of n at i / (n - 1): through the stored points, with
  // continuous first and second derivatives there. Beyond the ends, straight on. Fails only without points.
  Err evalUV(double t, EdgePnt* pnt, EdgePnt* d1 = nullptr, EdgePnt* d2 = nullptr) const;
  // One side alone, t and the derivatives in the direction of that side's loop.
  Err evalUVAlongFaceLoop(double t, int side, double* uv, double* duv = nullptr, double* d2uv = nullptr) const;

  // Faces and rings.
  GFace* getFace(int side) const;
  int getSide(GFace const* face) const {  // -1 when the edge isn't on the face
    if (!face) return -1;
    return face == m_face[0] ? 0 : face == m_face[1] ? 1 : -1;
  }
  void setFace(int side, GFace* face);  // the pointer alone: the ring links stay
  // Faces, links and points change sides and flipped is toggled, so that every loop runs as before.
  void swapSides();
  bool runsWithLoop(int side) const { return ((m_edgeFlags & EF_FLIPPED) != 0) == (side == 1); }
  // On some side there is both a face and a next link. Nothing else counts, neither a flag bit nor the face's own state.
  bool isActive() const { return (m_face[0] && m_next[0]) || (m_face[1] && m_next[1]); }
  // True for exactly one face of an edge, so that a walk over all faces meets each edge once.
  bool isPreferredFace(GFace const* face) const { return face && face == (m_face[0] ? m_face[0] : m_face[1]); }
  GEdgeLoop* previousGEdgeBaseIsLoop(GFace const* face) const;  // the loop node right before this edge, or null

  // Shape in the parameter plane.
  bool lineOnFace(int side) const;  // all points within 1e-9 of the straight line from the first to the last
  Err calculateEnvelope(int side, Envelope* out) const;
  Err computeSegmentEnvelope(int segment, int side, Envelope* out) const;
  int getKind() const;
};

bool edgeIsDegenerate(GEdge const* edge, TessEpsCntrl const& eps);  // all points at one place in space
bool edgeIsDegenInFace(GEdge const* edge, GFace const* face);       // all points at one place in (u, v)
bool betterTesselationOfConcaveSurfaces();
