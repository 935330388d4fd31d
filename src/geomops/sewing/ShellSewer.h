// The work behind SewShell.h and ReplaceFaces.h.
//
// The faces around those to replace are the side faces. A side edge lies between two of them and ends on the border. The
// faces made from the target faces are the top faces; the edges between them and the side faces are the traced edges.
#pragma once

#include "basalt/geometry/UV.h"
#include "geomops/sewing/BSeg.h"
#include "geomops/sewing/SewShell.h"
#include "intersection/edgeEditing/ExtendOrTrimEdge.h"

class EdgeLoop;
class Surface;
class TessEpsCntrl;

// Where a projected edge starts and ends, in the parameters of the side face and of the target surface. It runs against the
// loop of the side face: from the side edge after the border edge to the one before it.
struct ProjectedEdgeEnds {
  EdgePnt m_start, m_end;
  UV m_startOnNeighbour;                              // on the face beyond the first side edge
  XYZ m_startDir, m_endDir;                           // of the side edges, towards the target
  bool m_startMissing = false, m_endMissing = false;  // the side edge doesn't reach the target surface
  bool m_missesFace =
      false;               // both are missing, and the side face doesn't cross the boundary of the target face either
  BSeg* m_exit = nullptr;  // where the projected edge leaves the target face, when its end is missing
};

// For both ways to sew.
Err checkSewShellInput(Geometry const* geom, Arr<Face const*> const* targetFaces,
                       crs::Set<Face*> const* facesToReplace);

// Sews once: construct, then PerformSewing. An empty set of faces to replace stands for the hole of an open shell.
class ShellSewer {
 public:
  ShellSewer(Geometry* geom, Arr<Face const*> const* targetFaces, crs::Set<Face*> const* facesToReplace,
             SewShellDirFlag dirFlag, bool allowFixingInvalidSideFaces, bool splitDisjointTopFaces);
  ShellSewer(ShellSewer const&) = delete;
  virtual ~ShellSewer() = default;

  Err PerformSewing(Arr<Face*>* newFaces);

  // --- The border and its projection

  // One ring for each loop of the border.
  Err CreateBoundary(Arr<BSeg*>& boundaries);
  // The pieces of one border edge that lie in target faces.
  virtual Err createBSegsForBoundaryEdge(Edge* edge, Face* sideFace, BSeg*& out);
  BSeg* createBSeg();
  BSeg* createInitialOutSideBSeg(Edge* edge, bool edgeReversed, int sideFaceSide);
  // Of all that were made, also for a border that isn't covered.
  bool hasPieceInTargetFace() const;

  // --- The steps, each on the whole border

  Err cloneTracedEdges(Arr<BSeg*>& boundaries);
  Err removeFacesToReplace(Arr<BSeg*>& boundaries);
  virtual Err splitTracedEdges(Arr<BSeg*>& boundaries);
  virtual Err createTopFaces(Arr<BSeg*>& boundaries);
  Err extendSideEdges(Arr<BSeg*>& boundaries);
  virtual Err checkAndFixSideFaces(Arr<BSeg*>& boundaries);

 protected:
  friend class EdgeOntoTargetProjection;
  friend class SideEdgesOnTarget;
  using FaceMap = crs::Map<Face*, Face*>;
  using EdgesByTag = crs::Map<int, Arr<Edge*>>;

  Err CreateBoundaryInternal(Arr<BSeg*>& boundaries);
  Err PerformSewingSafely(Arr<BSeg*>& boundaries);
  Err PerformSewingInternal(Arr<BSeg*>& boundaries);
  Err checkBoundaries(Arr<BSeg*> const& boundaries) const;
  Err sewBoundaries(Arr<BSeg*>& boundaries);

  TessEpsCntrl const& getTessEpsCntrl() const;
  double getVertexEps() const;

  // Projection
  Err projectEdgeToTargetFace(Edge* edge, Face* sideFace, Face* targetFace, BSeg*& out);
  Err mergeBSegLists(Arr<BSeg*>& rings, BSeg*& out) const;
  Err removeDuplicateBSegs(BSeg*& ring, Face* face) const;
  virtual bool addBSegsToRing(Face* targetFace, BSeg*& newRing, BSeg*& ring) const;
  ProjEdgeDirFlag getTargetSurfEnterExitFlag(Face const* targetFace) const;
  Err isAlongTargetNormal(Face const* targetFace, double const* uv, XYZ const& dir, bool* isAlong) const;
  Err createProjectedEdge(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds const& ends,
                          Owner<Edge>& out) const;
  // Of the projected edge, as findProjectedEdgeStartDir tells it.
  virtual Err getProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                                       ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found) const;
  virtual Err getStartAndEndOnTargetSurf(Edge* edge, Face* sideFace, Face* targetFace, ProjectedEdgeEnds* ends);

  // Top faces
  Face* getTopFace(BSeg const& bseg, FaceMap& topFaces);
  // The new faces with the traced edges, and the edges between them. areStretchesExact: see EdgeSegEdgeMap.
  Err attachToTopFaces(Arr<BSeg*>& boundaries, bool areStretchesExact, EdgesByTag& edgesByTag);
  Err addInteriorEdges(Arr<BSeg*>& boundaries, FaceMap& topFaces, bool areStretchesExact, EdgesByTag& edgesByTag);

  // Side edges and side faces
  virtual Err extendSideEdge(BSeg const& bseg, Edge* sideEdge);
  // The side edge as it will be: its end on the border moves to the corner after the piece.
  Err findSideEdgeEnds(BSeg const& bseg, Edge const* sideEdge, EdgePnt (&ends)[2], int* borderEnd) const;
  Err getSideEdgeUVDirs(Edge* sideEdge, EdgePnt const& pnt, Edge const* neighbour, int neighbourSide,
                        UV (&dirs)[2]) const;
  Err extendTopologicalSideEdge(Edge const* edge, Surface const* surf0, Surface const* surf1, UV const& start,
                                UV const* startDir, UV const& end, Arr<EdgePnt>* pnts) const;
  Err getDegenSideJoinFaces(crs::Set<Face*>* faces, bool onlyDegenerate, bool keepContents) const;
  // Loops with a side edge that has moved, each once.
  static Err findChangedSideLoops(Arr<BSeg*> const& boundaries, Arr<EdgeLoop*>* loops);
  Err checkAndFixSideLoop(EdgeLoop* loop, bool isDegenerate, crs::Set<Face*>& degenerateFaces, bool* isRepaired);

  // A side edge is inverted when its end on the border went past the other one on its way to the target.
  void setSideEdgeIsInverted(Edge* edge) { m_invertedSideEdges.insert(edge); }
  bool sideEdgeIsInverted(Edge* edge) const { return m_invertedSideEdges.contains(edge); }

  Geometry* m_pGeom;
  Arr<Face const*> m_targetFaces;
  crs::Set<Face*> m_facesToReplace;
  SewShellDirFlag m_dirFlag;
  OwnerArr<BSeg> m_bsegs;
  crs::Set<Edge*> m_invertedSideEdges;
  crs::Map<Edge*, XYZ> m_degenSideEdgeProjDirs;  // stand in for the direction of side edges without length
  Arr<Face*> m_newFaces;
  bool m_allowFixingInvalidSideFaces;
  bool m_splitDisjointTopFaces;
};
