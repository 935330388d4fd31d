// Paths across faces, and functions of the points on them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class FunctionOnFace;
class Surface;

// A curve in a face's parameter plane over t from 0 to 1, with a row of samples. Lives on its user's stack.
class PathOnFace {
 public:
  // offset moves the point a tenth of the vertex tolerance into the face, off a boundary where a function vanishes.
  // ERR_JUST_OUTSIDE: t is that little beyond its range; the point is good.
  virtual Err evaluate(double t, double uv[2], bool offset) const = 0;
  virtual int getNumPoints() const = 0;
  virtual Err getPoint(int i, double uv[2], double* t, bool offset) const = 0;  // sample i
  virtual bool isFlipped() const { return false; }                              // the samples run from t = 1 to 0
  // Along an arc about the surface's axis: where a sinusoidal function has its extremum, and its values at the first and
  // the last sample. allZero: it vanishes at both ends and in the middle; nothing else is written.
  virtual bool findExtremumOnArc(double*, double[2], double[2], FunctionOnFace const*, bool*) const { return false; }
  virtual bool isIsoparametric(int* constIdx, double* constValue) const = 0;
  virtual Surface const* getSurface() const = 0;
  virtual bool is3DArc() const { return false; }
  virtual bool isEdgePath() const { return false; }

 protected:
  ~PathOnFace() = default;
};

// A root along a path.
struct RootOnPath {
  double m_param = 0;
  double m_uv[2] = {0, 0};
  double m_valueBefore = 0;  // of the function at the sample before it
  double m_valueAfter = 0;   // and at the one after it
};

// A function of the points (u, v) of a face.
class FunctionOnFace : public crs::Closure1<double[2], double> {
 public:
  // ERR_NOT_APPLICABLE: no closed form, sample instead. ERR_PARALLEL: the function vanishes all along the path.
  virtual Err findRootsOnPathAnalytically(PathOnFace const*, Arr<RootOnPath>*, int) const { return ERR_NOT_APPLICABLE; }
  // Along an arc run at constant speed the function is a cos(angle) + b sin(angle).
  virtual bool isSinusoidalOnArcs() const { return false; }
};

// The path along an edge of a face. t is the edge's own parameter; the samples run as the face's loop does.
class EdgePathOnFace final : public PathOnFace {
 public:
  // The edge's stored points, or numSamples even steps when it has fewer.
  EdgePathOnFace(Edge const* edge, Face const* face, int numSamples);

  Err evaluate(double t, double uv[2], bool offset) const override;
  int getNumPoints() const override { return m_numPoints; }
  Err getPoint(int i, double uv[2], double* t, bool offset) const override;
  bool isFlipped() const override { return m_isFlipped; }
  bool findExtremumOnArc(double* t, double values[2], double uv[2], FunctionOnFace const* f,
                         bool* allZero) const override;
  bool isIsoparametric(int* constIdx, double* constValue) const override;
  Surface const* getSurface() const override;
  bool is3DArc() const override;
  bool isEdgePath() const override { return true; }

  // Moves a point of the path into the face. At a pole uvIn is moved along the edge first.
  Err offsetEvaluatedPoint(double t, double uvIn[2], double uvOut[2]) const;

 private:
  Edge const* mpEdge;
  Face const* mpFace;
  int m_minNumPoints;
  int m_side;
  int m_numPoints;
  bool m_isFlipped;
  bool m_useEdgePoints;
  mutable int m_isIsoparametric = -1;  // -1: not asked yet
  mutable int m_isoParamIdx = -1;
  mutable double m_isoParamValue = 0;
};
