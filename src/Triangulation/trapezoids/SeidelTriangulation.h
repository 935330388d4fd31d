// The triangulation of a polygon with holes that adds no points: its sides are inserted one by one into a decomposition
// of the plane into trapezoids, which shows the diagonals that cut the inside into monotone polygons.
#pragma once

#include "Triangulation/Triangulation.h"
#include "Triangulation/trapezoids/TrapTable.h"
#include "basalt/geometry/UV.h"

// From a point to the next one of its loop, both known by the number of the segment that starts there.
struct SeidelSegment {
  UV start, end;
  bool isInserted = false;
  int startRoot = 1, endRoot = 1;  // the nodes below which the ends lie
  int nextSeg = 0, prevSeg = 0;
};

// Tells on which side of a segment or of the level line through a point a place lies, until a leaf names its trapezoid.
struct QueryNode {
  enum Kind { SEGMENT = 1, POINT = 2, LEAF = 3 };

  int kind = 0;
  int segIndex = 0;
  UV point;
  int trapIndex = 0;
  int parentNode = 0;
  int leftChild = 0;   // or below
  int rightChild = 0;  // or above
};

// A corner of a monotone polygon. The corners of each polygon form a ring.
struct MonotoneChainElement {
  int vertex = 0;
  int next = 0, prev = 0;
  bool marked = false;
  int nextOfVertex = 0;  // the element that the next diagonal at the vertex gave it
};

struct VertexChain {
  UV point;
  int firstElement = 0, lastElement = 0;
};

class SeidelTriangulation : public Triangulation {
 public:
  // The points of the loops stand one after another; `loopSizes` says how many each has. The first loop is the outer one
  // and runs counter-clockwise, holes run clockwise. Further points are left out. Both arrays stay with the caller.
  //
  // With `rotateAndPad` the points are turned by a quarter and get a placeholder in front for the run; without it the
  // caller has put the placeholder there. Triangles number the points behind it from 1.
  SeidelTriangulation(int numLoops, Arr<int> const& loopSizes, Arr<double[2]>& points, bool rotateAndPad,
                      Envelope const* envForPerturbation);
  SeidelTriangulation(SeidelTriangulation const&) = default;

  // Neighbours are refused, a tester is told that it wasn't heeded. When the first attempt fails, the first loop starts
  // one point later for the second one, and when that fails too, corners that nearly coincide are parted. The points are
  // changed for the run alone: afterwards they are as they were given, whatever the result.
  // Gives ERR_TRIANGULATION when sides cross or a loop has the wrong sense.
  Err makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                        DebugTriangulationDrawer const* drawer, Arr<int[3]>* pNeighbors,
                        FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) override;

  bool isAddedBoundaryPoint(int) const override { return false; }
  bool isOriginalBoundaryPoint(int) const override { return true; }
  bool isBoundaryPoint(int) const override { return true; }
  Err queryInterpolationData(int index, int* prev, int* next, double* param) const override;

  // After a run.
  bool isPointInsidePolygon(UV const& point) const;

 private:
  enum PointType { FIRST_POINT = 1, LAST_POINT = 2 };
  enum Side { LEFT = 1, RIGHT = 2 };
  enum Direction { FROM_ABOVE = 1, FROM_BELOW = 2 };
  struct SegmentPath;
  struct TrapezoidVisit;
  struct TrapezoidCut;

  bool triangulateWithRetry(Arr<int[3]>& triangles);
  bool attemptTriangulation(Arr<int[3]>& triangles);
  void makeSeidelTriangulationWithExceptions(Arr<int[3]>& triangles);
  void moveStartOfFirstLoop();
  bool hasLoopOfWrongSense() const;
  bool hasOverlaps(Arr<int[3]> const& triangles) const;
  bool triangulateParted(Arr<double[2]> points, Arr<int[3]>& triangles);

  int initSegTable();
  void generateRandomOrdering();
  int chooseSegment();

  void constructTrapezoids();
  void initNodeTable(int segment);
  int newNode();
  int newTrap();
  int newLeaf(int trap, int parentNode);
  void findNewRoots(int segment);
  int locateEndpoint(UV const& point, UV const& otherEnd, int root) const;
  int findTrapezoid(UV const& point, UV const& otherEnd, int root, int maxSteps) const;
  bool isLeftOf(int segment, UV const& point) const;
  bool inserted(int segment, PointType end) const;

  void addSegment(int segment);
  int splitAt(UV const& point, int segment, int trap);
  void thread(SegmentPath& path);
  int splitAlong(int segment, int trap);
  void linkUpwards(int left, int right, UV const& low);
  int linkToOneBelow(SegmentPath const& path, int left, int right);
  int linkToTwoBelow(SegmentPath const& path, int left, int right);
  bool passesLeftOf(SegmentPath const& path, UV const& point) const;
  bool endsAtBottomOf(SegmentPath const& path, int trap) const;
  void mergeTrapezoids(int segment, int first, int last, Side side);

  int monotonateTrapezoids();
  int findStartTrapezoid() const;
  void traversePolygon(int current, int trap, int from, Direction direction);
  TrapezoidCut chooseCut(TrapezoidVisit const& visit) const;
  int makeNewMonotonePoly(int current, int a, int b);
  Err getVertexPositions(int a, int b, int* elementA, int* elementB) const;
  void addToVertex(int vertex, int element);
  UV const& getPoint(int element) const { return m_vertexChains[m_chain[element].vertex].point; }
  int newChainElement();
  int newMon();
  int triangulateMonotonePolygons(int numPolygons, Arr<int[3]>& triangles);
  void triangulateSinglePolygon(int topElement, Side side, Arr<int[3]>& triangles);
  void setTriangle(Arr<int[3]>& triangles, int a, int b, int c);

  int m_numLoops;
  Arr<int> const* m_pLoopSizes;
  int m_segCapacity = 0, m_nodeCapacity = 0, m_trapCapacity = 0;
  int m_numNodes = 0, m_numTraps = 0;  // the next one's index
  int m_numChainElements = 0;
  int m_numTrianglesWritten = 0;
  int m_numMonotonePolygons = 0;  // the index of the last one
  int m_numSegments = 0;
  int m_nextInOrder = 0;
  Arr<int> m_insertionOrder;
  Arr<QueryNode> m_nodes;
  TrapTable m_traps;
  Arr<SeidelSegment> m_segments;
  Arr<MonotoneChainElement> m_chain;
  Arr<VertexChain> m_vertexChains;
  Arr<int> m_monotoneStarts;
  Arr<char> m_visited;
  bool m_rotateAndPad;
  bool m_isShuffled = false;  // the segments come in no order, and their ends may take any number of steps to find
};
