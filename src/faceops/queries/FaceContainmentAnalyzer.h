// Many questions whether points lie in one face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"
#include "topology/PntWithinState.h"
#include "topology/faces/FaceContainmentCurveCacheInfo.h"

class Face;

// Remembers a box in (u, v) that lies inside the face, and the curves of the boundary. The face must not change
// meanwhile. Each thread needs an analyzer of its own.
class FaceContainmentAnalyzer {
 public:
  FaceContainmentAnalyzer(Face const* face, TessEpsCntrl const& tessEps);

  // xyz, if given, receives the point on the surface, wherever it lies. usePolygon tests against the stored points of the
  // boundary instead of its curves.
  Err containsPoint(double const uv[2], PntWithinState* state, double xyz[3] = nullptr, bool usePolygon = false);

  // Whether the face covers a rectangle of its parameters.
  bool isBoundaryUVRect() const { return m_boundaryIsUVRect; }

 private:
  bool isDeepInsideBox(double const uv[2], double xyz[3]) const;
  void keepBox(double const box[2][2]);

  Face const* m_pFace;
  Envelope m_uvEnvelope;
  bool m_envelopeIsValid = false;
  bool m_boundaryIsUVRect = false;
  double m_insideBox[2][2] = {{1e30, 1e30}, {-1e30, -1e30}};  // low corner, high corner
  bool m_insideBoxIsSet = false;
  FaceContainmentCurveCacheInfo m_curveCache;
  TessEpsCntrl m_tessEpsCntrl;
  bool m_isInitialized = false;
};
