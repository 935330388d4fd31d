// Silhouettes that are followed by stepping one surface parameter and solving for the other.
#pragma once

#include "VHLR/silhouettes/SilhouetteGenerator.h"

class RuledSurf;

// In parallel views only.
class SimpleSilhouetteGen : public SilhouetteGenerator {
 public:
  // dirIdx: the parameter that is stepped, 0 for u and 1 for v.
  SimpleSilhouetteGen(Face const* face, SilhouetteViewInfo const* viewInfo, int dirIdx, TessEpsCntrl const* tessEps);

  Err getViewDirNormalCurvature(double const uv[2], double* k) const override;
  // From one end point to the other. A cusp begins new lists.
  virtual Err traceOneSilhouette(double const uvA[2], double const uvB[2], double tol, Arr<Arr<double[2]>>* uvLists,
                                 Arr<Arr<XYZ>>* pointLists) = 0;
  // The other parameter where the silhouette passes the value s of the stepped one.
  virtual Err solve(double s, double* t) const = 0;
  // How far parameter k may move from a point of the silhouette within the tolerance.
  virtual Err getUorVStep(double const uv[2], int k, double tol, double* step) = 0;

  int getDirIdx() const { return m_dirIdx; }

 protected:
  Err appendToSilhouetteSeg(double const uv[2], Arr<double[2]>* uvs, Arr<XYZ>* points, int sizeHint) const;

  Face const* m_pSimpleFace;
  int m_dirIdx;
  bool m_valid = false;  // there is a view direction of unit length
};

// On each ruling the silhouette has at most one point, which a linear equation tells.
class RuledSurfaceSilhouetteGen final : public SimpleSilhouetteGen {
 public:
  RuledSurfaceSilhouetteGen(Face const* face, SilhouetteViewInfo const* viewInfo, TessEpsCntrl const* tessEps,
                            RuledSurf const* surface);

  Err getViewVecAndFaceData(double const uv[2], double view[3], double xyz[3], double (*D1)[3], double (*D2)[2][3],
                            double normal[3]) const override;
  Err traceSilhouettes(Arr<RootOnEdge> const& endPoints, OwnerArr<GPolyLine>* polylines,
                       Arr<Arr<double[2]>>* uvLoops) override;
  int getNumBoundarySamples(Face const* face) const override;
  Err traceOneSilhouette(double const uvA[2], double const uvB[2], double tol, Arr<Arr<double[2]>>* uvLists,
                         Arr<Arr<XYZ>>* pointLists) override;
  Err solve(double s, double* t) const override;
  Err getUorVStep(double const uv[2], int k, double tol, double* step) override;

 private:
  class March;

  // A point of a profile, with its derivatives; D1 and D2 may be null.
  Err evalProfile(int idx, double s, double P[3], double D1[3], double D2[3]) const;
  // How closely the silhouette between two end points is followed; false: it is too small to be seen.
  bool findPairTolerance(UV const& uvA, UV const& uvB, double* tol) const;

  RuledSurf const* m_pRuledSurf;
};
