// Edge points, edges and the loops they form.
#pragma once

#include "pictor/nodes/GNode.h"

struct EdgePnt {  // (u, v) on the side-0 face, then on the side-1 face; NO xyz
  double m_uv[2][2] = {{0, 0}, {0, 0}};
  EdgePnt();
  EdgePnt(double const uv0[2], double const uv1[2]);  // null: (0, 0)
  double* operator[](int side);
  double const* operator[](int side) const;
  void set(int side, double const uv[2]);
  void swapSides();
  static EdgePnt linCom(EdgePnt const& a, double s, EdgePnt const& b, double t);  // s a + t b
  static ARuntimeClass const* s_GetARunTimeClass();
};
struct EdgePntVec {  // a point and a direction on each side: eight doubles; not an array
  EdgePnt m_pnt, m_dir;
  EdgePntVec();
  void set(EdgePnt const& pnt, double const dir0[2], double const dir1[2]);
  void reverseDir();
  void swapSides();  // swapSides: point and direction
};

class GEdgeBase : public GNode {  // element of a ring: an edge, or the loop node that heads it
 public:
  virtual bool isLoop() const = 0;  // slot 12
  virtual void setNext(GEdgeBase* node, GFace* face) = 0;
  virtual void setPrev(GEdgeBase* node, GFace* face) = 0;  // the link on that face's side
  static ARuntimeClass const* s_GetARunTimeClass();
};
enum : uint8_t { EF_FLIPPED = 1, EF_FIRST = 2, EF_LAST = 4, EF_ARC = 8, EF_MARK = 16 };  // names

class GEdge : public GEdgeBase {
 public:
  GFace* m_face[2] = {nullptr, nullptr};  // not owned; may dangle while a body is taken apart: compare, don't follow
  GEdgeBase* m_next[2] = {nullptr, nullptr};
  GEdgeBase* m_prev[2] = {nullptr, nullptr};  // per side; not owned
  Arr<EdgePnt> m_pnts;                        // interior points
  EdgePnt m_first, m_last;
  uint8_t m_edgeFlags = 0;  // names. The module reads and writes all of these directly

  GEdge();
  ~GEdge() override;  // the destructor does NOT unlink: Edge::copy makes one-way links
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  void internalAllocViewSpecificData() const override;
  void internalFreeViewSpecificData() const override;
  void* getViewSpecificData() const override;  // nothing, null
  bool isLoop() const override;
  void setNext(GEdgeBase* node, GFace* face) override;
  void setPrev(GEdgeBase* node, GFace* face) override;
  // Slots 15 to 21; Edge overrides all of them. Bodies here answer ERR_FAILURE, so that a plain GEdge can be made in tests.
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
  // points
  int numPnts() const;  // 0 without EF_FIRST; 1 without EF_LAST; else interior + 2
  EdgePnt const& getPnt(int i) const;
  EdgePnt& getPnt(int i);  // 0 first, numPnts()-1 last; outside: dbgStop
  void getEdgePnts(bool, Arr<EdgePnt>* out) const;
  void getEdgePnts(Arr<EdgePnt>* out) const;  // ALWAYS stored order; the flag is not read
  EdgePnt const& getEdgePntAlongFaceLoop(GFace const* face,
                                         int i) const;  // i counted as the edge runs in that face's loop
  Err getEdgePntXyz(int i, int side, double xyz[3]) const;
  Err getEdgePntXyz(int i,
                    double xyz[3]) const;  // side without a face, or -1: the face that is there; short form: side 0
  Err getEndsXyz(double start[3], double end[3]) const;  // stored order
  Err evaluatePnts(Arr<double[3]>* out) const;           // every stored point
  Err evaluatePnts(double t0, double t1,
                   Arr<double[3]>* out) const;  // t0, the stored points strictly between, t1; t0 > t1 runs backwards
  int appendPnts2(Arr<double[2]>* uvs, bool reversed, int lod,
                  int side) const;  // appends every stored (u, v); lod not read; answers how many
  double approxLength() const;      // length of the polyline through the stored points, in space; 0 below two points
  Err transformEdgePnts(int side,
                        TrfUV const& trf);  // in place; clears EF_ARC: a caller that knows better puts it back
  Err reverseParametrization();  // points reversed AND flipped toggled: same sense in every loop. Twice = nothing
  // evaluation
  Err evalUV(double t, EdgePnt* pnt, EdgePnt* d1 = nullptr, EdgePnt* d2 = nullptr) const;
  Err evalUVAlongFaceLoop(double t, int side, double* uv, double* duv = nullptr, double* d2uv = nullptr) const;
  // faces and rings
  GFace* getFace(int side)
      const;  // side < 0: warning severity 8 "Invalid GFace index (-1) on GEdge. Most probably GEdge does not have any GFace.", null
  int getSide(GFace const* face) const;  // 0 when it is face 0, else 1 when it is face 1, else -1; null: -1
  void setFace(int side, GFace* face);   // the pointer alone: ring links stay
  void swapSides();  // faces, links and (u, v) pairs change sides, flipped is toggled: every loop runs as before
  bool runsWithLoop(int side) const;  // flipped == (side == 1)
  bool isActive() const;
  bool isPreferredFace(GFace const* face) const;  // true for exactly one face of an edge: face 0 when set, else face 1
  GEdgeLoop* previousGEdgeBaseIsLoop(
      GFace const* face) const;  // the loop node, when it stands right before this edge; else null
  // shape in the parameter plane
  bool lineOnFace(int side)
      const;  // two points: true. More: all within 1e-9 of the straight line between first and last; ends within 1e-9: false
  Err calculateEnvelope(int side, Envelope* out) const;
  Err computeSegmentEnvelope(int segment, int side, Envelope* out) const;  // of the stored points; segment from 0
  int getKind() const;                                                     // 0
};
bool edgeIsDegenerate(
    GEdge const* edge,
    TessEpsCntrl const&
        eps);  // all stored points within the vertex tolerance of the first, in space; null, no face: false
bool edgeIsDegenInFace(GEdge const* edge, GFace const* face);  // the same in (u, v), within 1e-9
bool betterTesselationOfConcaveSurfaces();                     // switch; true

class GEdgeLoop : public GEdgeBase {
 public:
  GEdgeLoop* m_pNextLoop = nullptr;  // owned: next loop of the face
  GFace* m_pFace = nullptr;
  GEdgeBase* m_pNext = nullptr;
  GEdgeBase* m_pPrev = nullptr;  // face, first and last edge (the loop itself or null when empty)
  Envelope m_envelope;
  bool m_isOpen = false;
  explicit GEdgeLoop(GFace* face = nullptr, bool isOpen = false);  // empty ring
  GEdgeLoop(GEdgeLoop const& o, GFace* face);  // m_info, open flag, envelope; EMPTY ring, no next loop
  ~GEdgeLoop()
      override;  // deletes the following loops one by one, never recursively (a face may have 100000); edges stay
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  bool isLoop() const override;
  void setNext(GEdgeBase* node, GFace* face) override;
  void setPrev(GEdgeBase* node, GFace* face) override;
  // slots 15 to 18
  virtual PntWithinState pntWithin(double const* uv, double tol, GEdge const** edge, double (*box)[2],
                                   double (*metric)[2],
                                   FaceContainmentCurveCacheInfo* cache) const;  // here: polygon test alone
  virtual void unsetChainsWithEnvelopes();                                       // nothing
  virtual int appendPnts(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                         bool useMinNumUVsForShortEdges) const;  // here: every stored point
  virtual bool hasChainsWithEnvelopes() const;                   // false
  int appendPnts2(Arr<double[2]>* uvs, int lod, bool useMinNumUVsForShortEdges,
                  TriInputBndInfo* info) const;  // BODY IN THE MODULE, see below
  bool isEnvelopeSet() const;
  Err getEnvelope(Envelope* out) const;
  Envelope const* getEnvelope() const;  // unset: ERR_FAILURE; null
  Err getFirstPnt(double uv[2]) const;  // start of the first edge in the loop; empty: ERR_FAILURE
  bool pntInsidePolygon(double const* uv, double (*box)[2] = nullptr, double tol = 0,
                        double (*metric)[2] = nullptr) const;
  bool pntOnPolygon(double const* uv, double tol) const;  // within tol, in (u, v), of the closed polygon
  Err containsLoop(GEdgeLoop const* other, double tol, bool* contains) const;
  double signedAreaOfPolygonWRTCoordSys()
      const;  // counter-clockwise in (u, v); times |Su x Sv| at the envelope's centre, so a model area
};
class GEdgeLoopPntIter {
 public:
  explicit GEdgeLoopPntIter(GEdgeLoop const& loop);
  bool isDone() const;
  void increment();
  double const* getUV() const;
};
