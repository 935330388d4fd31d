// What there is to know about a solid as an extrusion.
#pragma once

#include "solids/analysis/ExtrusionAnalyzer.h"
#include "solids/analysis/ShadowEdges.h"
#include "surfaces/analytic/Plane.h"

class Edge;
class Face;
class LocalGeomGenerator;

// After a successful analysis it no longer changes, and several analyzers may share it.
//
// Two geometries hold the shadow. The inner one keeps every shadow edge, also those inside the outline and those that repeat
// another one, since they tell where the faces of the solid stand. The other is the copy that is handed out: there, edges of
// the outline that continue each other are one.
class ExtrusionAnalysis {
 public:
  ExtrusionAnalysis(Geometry const* solid, Plane const& plane, XYZ const& direction);
  ExtrusionAnalysis(ExtrusionAnalysis const&) = delete;
  ~ExtrusionAnalysis();

  Err analyze();  // once; a failed analysis is of no use

  crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> calculateFaceAlignment() const;
  GFace* getExtrusionBase() const;
  XYZ const& getDirection() const { return m_direction; }
  double getStartParameter() const { return m_startParameter; }
  double getEndParameter() const { return m_endParameter; }

 private:
  Err computeExtrusionExtents();

  // --- The shadow

  Err computeShadow();
  void createShadowFace();
  Err collectShadowEdges();
  Err addShadowOfSilhouettes(Face const* face);
  Err projectSilhouette(Arr<double[3]> const& pnts, Arr<double[2]>* uvs, bool* isArc) const;
  Err splitShadowEdges(ShadowEnvelopes* envelopes);
  Err boundShadowFace(ShadowEnvelopes const& envelopes);
  Err copyInternalShadowGeomToExternalShadowGeom();
  Err mergeOutlineEdges();

  // --- The part that one face of the solid has in it

  Err findFaceShadowEdges(Face const* face);
  Err addShadowOfBoundary(Face const* face);
  Err addShadowOfWall(Face const* face);
  Err findWallCurves(Face const* face, OwnerArr<GCurve>* curves) const;

  bool isWall(Face const* face) const { return m_facesParallelToDirection.count(face) != 0; }
  // Adds the walls that stand on a shadow edge or on one that repeats it.
  void findFacesProjectingToShadowEdge(Edge const* shadowEdge, crs::Set<Face const*>* faces) const;
  bool isCap(Face const* face) const;

  Geometry const* const m_pGeometry;
  Plane m_plane;  // the caller's, with its origin near the shadow
  XYZ const m_direction;
  double m_startParameter = 0, m_endParameter = 0;

  Owner<LocalGeomGenerator> m_oGeomGenerator;  // of both geometries, so it goes after them
  Owner<Geometry> m_oShadowGeometry;
  Face* m_pShadowFace = nullptr;
  Owner<Geometry> m_oExternalShadowGeometry;
  Face* m_pExternalShadowFace = nullptr;

  crs::Set<Edge const*> m_silhouetteEdges;
  int m_shadowEdgeCounter = -1;                               // part of the history keys
  crs::Set<Face const*> m_facesParallelToDirection;           // the walls
  crs::Map<Edge const*, Face const*> m_generatingFaces;       // of the shadow edges; silhouettes have none
  crs::Map<Edge const*, Arr<Edge const*>> m_coincidentEdges;  // shadow edges that repeat the key
};
