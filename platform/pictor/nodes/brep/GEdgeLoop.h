// A ring of edges around a face or around a hole in it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/brep/GEdgeBase.h"

// Heads a ring of edges; see GEdgeBase for the links. The loops of a face are a chain in which each owns the next.
//
// The loop's polygon is the closed run of all stored (u, v) of its edges on the loop's side, in loop direction; a point
// within 1e-9 of the one before is left out. Each edge gives both its ends: where a surface has a pole, the next edge
// starts elsewhere in (u, v).
class GEdgeLoop : public GEdgeBase {
  A_RUNTIME(GEdgeLoop, GEdgeBase)

  GEdgeLoop* m_pNextLoop = nullptr;  // owned
  GFace* m_pFace = nullptr;
  GEdgeBase* m_pNext = nullptr;  // first edge; the loop itself or null when empty
  GEdgeBase* m_pPrev = nullptr;  // last edge
  Envelope m_envelope;
  bool m_isOpen = false;

  explicit GEdgeLoop(GFace* face = nullptr, bool isOpen = false);
  GEdgeLoop(GEdgeLoop const& o, GFace* face);  // info, envelope and open flag; an empty ring without a next loop
  ~GEdgeLoop() override;                       // takes the following loops along; the edges stay
  GNodeType getGNodeType() const override;
  bool isLoop() const override;
  void setNext(GEdgeBase* node, GFace* face) override;
  void setPrev(GEdgeBase* node, GFace* face) override;

  // Where (u, v) lies. Here by the polygon alone; the derived loop also finds the boundary, with the nearest edge.
  virtual PntWithinState pntWithin(double const* uv, double tol, GEdge const** edge, double (*box)[2],
                                   double (*metric)[2], FaceContainmentCurveCacheInfo* cache) const;
  virtual void unsetChainsWithEnvelopes();
  virtual int appendPnts(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                         bool useMinNumUVsForShortEdges) const;  // here every stored point; how many
  virtual bool hasChainsWithEnvelopes() const;
  // Supplied by the module, which knows the boundary records.
  int appendPnts2(Arr<double[2]>* uvs, int lod, bool useMinNumUVsForShortEdges, TriInputBndInfo* info) const;

  bool isEnvelopeSet() const { return m_envelope.isSet(); }
  Err getEnvelope(Envelope* out) const;  // fails when it is not set
  Envelope const* getEnvelope() const;   // null when it is not set
  Err getFirstPnt(double uv[2]) const;   // start of the first edge; fails for an empty loop

  // Whether the polygon contains the point, whichever way it runs.
  //
  // A given box (low corner, high corner) around the point is narrowed until no side of the polygon comes closer to it
  // than tol, so that all points of the box share the answer. tol is a length in the metric when there is one, else in
  // (u, v).
  bool pntInsidePolygon(double const* uv, double (*box)[2] = nullptr, double tol = 0,
                        double (*metric)[2] = nullptr) const;
  bool pntOnPolygon(double const* uv, double tol) const;
  // Whether the other polygon lies inside this one; touching within tol is allowed. Both loops must be closed.
  Err containsLoop(GEdgeLoop const* other, double tol, bool* contains) const;
  double signedAreaOfPolygonWRTCoordSys() const;  // in model units, positive when counter-clockwise in (u, v)
};

// Walks the corners of a loop's polygon. A loop without points, or with a single one, is reported and done at once.
class GEdgeLoopPntIter {
 public:
  explicit GEdgeLoopPntIter(GEdgeLoop const& loop);
  bool isDone() const { return m_next >= m_corners.size(); }
  void increment() { ++m_next; }
  double const* getUV() const { return m_corners[m_next]; }

 private:
  Arr<double[2]> m_corners;
  int m_next = 0;
};
