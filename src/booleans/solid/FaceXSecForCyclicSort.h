// The trace of a face in a plane across an edge, for the cyclic order of the faces around it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"
#include "booleans/solid/BooleanType.h"

class Face;
class Surface;

class FaceXSecForCyclicSort {
 public:
  Face* m_pFace = nullptr;
  Surface const* m_pSurf = nullptr;
  int m_geomIdx = 0;           // the operand
  bool m_isOtherSide = false;  // stands for the missing second face of a one-sided edge: the same face from its back
  bool m_isEntrance = false;   // crossing the face at increasing angle enters its body
  UV m_uv;                     // where the cross-section is taken
  XYZ m_xDir, m_yDir, m_planeNormal;
  UV m_dir;  // in which the face leaves the edge, in the axes of the plane
  BooleanType m_opType = BtUnion;
  double m_angleTol = TENTH_DEGREE;
  // Tells apart faces that leave in one direction; computed when first asked for.
  bool m_curvatureSet = false;
  double m_curvature = 0;
  bool m_valid = false;  // init succeeded

  // The normal is that of the face at uv; dir is given in the axes of the plane. ERR_FAILURE: no surface, or the direction
  // doesn't tell whether the face is an entrance.
  Err init(Face* face, int geomIdx, bool isOtherSide, UV const& uv, XYZ const& normal, XYZ const& xDir, XYZ const& yDir,
           UV const& dir, BooleanType opType);
  Err evalGeodesicCurvature(double* curvature);
  // Whether this one goes first of two that agree in angle and curvature. isAmbiguous: only the tags decided.
  bool compareCoincidentFaces(FaceXSecForCyclicSort const& other, bool* isAmbiguous) const;
};
