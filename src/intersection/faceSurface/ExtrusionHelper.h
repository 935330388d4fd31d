// The extrusion of a chain of curves through a face, strip by strip.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Face;
class GCurve;
class Geometry;
class Plane;
class Surface;
class TessEpsCntrl;
struct EdgePntVec;

// Each curve of the chain sweeps a strip along the normal of the plane, as far as the face reaches. Vertex j is the start of
// curve j, or the end of the last one. The face, the chain and the tolerances must outlive this object.
class ExtrusionHelper {
 public:
  ExtrusionHelper(Face const* face, Arr<GCurve const*> const* curves, TessEpsCntrl const* tessEpsCntrl,
                  Plane const& plane);
  ~ExtrusionHelper();
  ExtrusionHelper(ExtrusionHelper const&) = delete;

  bool isConstructedOK() const { return m_constructedOK; }

  // The curves in which the face meets strip i, in place of what the array held.
  Err intersectStrip(int i, OwnerArr<GCurve>& pieces, bool omitTouchingPnts);

 private:
  Err createStripFace(int i, Face** stripFace);
  Err findStripStartPoints(int i, Face const* stripFace, Arr<EdgePntVec>& startPnts, bool omitTouchingPnts);
  Err addVertexLineStartPoints(int j, int i, Surface const* stripSurface, Arr<EdgePntVec>& startPnts);
  Err findDirsIntoStrip(int j, int i, Surface const& stripSurface, UV const& faceUV, XYZ const& pnt,
                        Arr<EdgePntVec>& startPnts) const;
  Err findInnerDir(int j, int i, Surface const& stripSurface, UV const& stripUV, XYZ* innerDir) const;
  void intersectVertexLine(int j);

  Face const* m_pDomainFace;
  Arr<GCurve const*> const* m_pCurves;
  TessEpsCntrl const* m_pTessEpsCntrl;
  XYZ m_extrusionDir;
  double m_minDist = 0, m_maxDist = 0;  // from the plane along the direction
  Owner<Geometry> m_oGeom;              // of the strip faces
  // Two strips share a vertex: the places where the line through it meets the face are kept.
  int m_vertexIdx = -1;
  Arr<double[2]> m_vertexLineUVs;
  bool m_constructedOK = false;
};
