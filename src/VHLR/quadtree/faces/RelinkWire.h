// Links pieces of boundaries to the closed loops of new faces.
#pragma once

#include "VHLR/quadtree/GQuadTreePoints.h"
#include "VHLR/quadtree/faces/RelinkSequence.h"

class EdgeLoop;
class FaceVHLR;
class GQuadTree;
struct RelinkLink;

struct RelinkVertex {
  XYZ m_pnt;
  Arr<RelinkLink*> m_links;               // those that end here
  RelinkVertex* m_mergeTarget = nullptr;  // while vertices are merged

  explicit RelinkVertex(XYZ const& pnt) : m_pnt(pnt) {}
  void removeLink(RelinkLink const* link);  // the last link takes its place
};

// A straight link. Each of its sequences is used up by the loop that runs along it that way; without any it is dead.
struct RelinkLink {
  RelinkSequence* m_forward;  // from `from` to `to`; null: not to be used that way, here and below
  RelinkSequence* m_backward;
  RelinkVertex *m_from, *m_to;
  double m_angleAtFrom = 0, m_angleAtTo = 0;  // the direction in which the link leaves that end, from 0 to a full turn
  bool m_isVisited = false;                   // while a loop is traced

  // At least one of the sequences is there.
  RelinkLink(RelinkVertex* from, RelinkVertex* to, RelinkSequence* forward, RelinkSequence* backward);
  bool isDead() const { return !m_forward && !m_backward; }
  bool isOneWay() const { return !m_forward != !m_backward; }
  RelinkSequence* getSequence() const { return m_forward ? m_forward : m_backward; }
  RelinkVertex* getOtherEnd(RelinkVertex const* vertex) const { return vertex == m_from ? m_to : m_from; }
  void kill();  // takes it out of the lists of both ends
};

// A planar graph of view points, after the perspective division. Sequences stay with the builder.
class RelinkWire {
 public:
  using Chain = Arr<RelinkVertex*>;

  Geometry* const m_geom;  // in which new edges are made
  Face* const m_face;      // that receives the loops
  OwnerArr<RelinkLink> m_links;
  OwnerArr<RelinkVertex> m_vertices;

  RelinkWire(Geometry* geom, Face* face);
  virtual ~RelinkWire();

  virtual void computeLinkAngles();  // at every vertex with three or more links
  virtual bool isReversed() const;   // loops run the other way; here never
  // Turns what traceLoop gave into a loop of the face.
  virtual void createLoop(FaceVHLR const& owner, Face* face, bool backFacing, Arr<RelinkSequence*> const& sequences,
                          Arr<Chain> const& chains, bool perspective);

  // --- Building

  RelinkVertex* addWireVertex(XYZ const& pnt);
  RelinkLink* addLink(RelinkVertex* from, RelinkVertex* to, RelinkSequence* forward, RelinkSequence* backward);
  void addPointChainToWire(Arr<double[3]> const& pnts, RelinkSequence* forward, RelinkSequence* backward);
  // Of a perspective view: cut at the near plane, and divided.
  void addClippedPointChainToWire(AuxDataVHLR const& view, Arr<double[3]> const& viewPnts, RelinkSequence* forward,
                                  RelinkSequence* backward);

  // --- Cleaning

  // A vertex goes where its neighbour goes. True: one went farther than the tolerance, and its links may cross others now.
  bool mergeCloseVertices(Outline const& box, double tol);
  void splitLinksAtCrossings(Outline const& box, double tol);  // but never two pieces of the old boundary
  // Of cut lines that end near it without meeting anything. True: there were some, and the boundary isn't split at them yet.
  bool moveLooseEndsToBoundary(Outline const& box, double reach);
  // Pieces between rising parameters take the sequences of the link, which stays.
  void splitLinkAtParams(RelinkLink const& link, Arr<double> const& params);
  void removeDuplicateLinks();                    // one used in a single direction wins
  bool pruneDanglingChain(RelinkVertex* vertex);  // true: something was removed
  void pruneAllDanglingChains();
  void appendLinksToQuadTree(GQuadTree& tree) const;

  // --- Loops

  // The next link that still has a sequence, and the vertex at which a loop arrives over it. Null: none is left.
  RelinkLink* findStartLink(RelinkVertex** start);
  // Walks one closed loop and uses up its sequences. Each output sequence has the chain of vertices along which it runs.
  bool traceLoop(RelinkLink* startLink, RelinkVertex* start, Arr<RelinkSequence*>& sequences, Arr<Chain>& chains);
  void createLoops(FaceVHLR const& owner, Face* face, bool backFacing, bool perspective);  // all that are left

 protected:
  EdgeLoop* m_lastLoop = nullptr;  // that was made

 private:
  int m_scanCursor = 0;  // in the links
};

// In the parameters of the face: the links carry edges that are already there, and createLoop joins them.
class RelinkWireParametric : public RelinkWire {
 public:
  using RelinkWire::RelinkWire;
  ~RelinkWireParametric() override;
  void computeLinkAngles() override;
  bool isReversed() const override;  // outer loops run clockwise there
  void createLoop(FaceVHLR const&, Face* face, bool, Arr<RelinkSequence*> const& sequences, Arr<Chain> const&,
                  bool) override;
};

// Finds vertices that coincide.
class RelinkTreeVertex : public GQuadTreePoint {
 public:
  RelinkVertex* const m_vertex;

  explicit RelinkTreeVertex(RelinkVertex* vertex) : GQuadTreePoint(vertex->m_pnt), m_vertex(vertex) {}
};

double directionAngle(double const dir[2]);  // from 0 to a full turn
