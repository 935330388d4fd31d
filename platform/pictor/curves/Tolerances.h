// The tolerance set of a geometry and how finely curves are sampled.
#pragma once

#include <cstdint>

#include "basalt/Objects.h"

struct TessDefaults {
  static constexpr double VertexEps = 5e-5, TessTol = 1.0 / 1536, TessAngleTol = 0.2617993877991492,
                          ShortCurveTol = 0.0026041666640625, FineTessTol = 2.5e-5;
};

class TessEpsCntrl {  // plain record, copied by value, no base and no virtual operations; stored by value in geometries
 public:
  TessEpsCntrl();  // type 0, newest version
  explicit TessEpsCntrl(int type,
                        int const* version = nullptr);  // null = newest version = 1; "(0, 0)" compiles and means this
  double getVertexEps() const;
  double getTessTol() const;
  double getTessAngleTol() const;
  double getShortCurveTol() const;
  int getType() const;
  int getVersion() const;
  void setVersion(int);
  bool getTripleVertexEps() const;
  void setTripleVertexEps(bool);               // asked by callers that then use 3v; default false
  bool operator==(TessEpsCntrl const&) const;  // type and version
 private:
  int32_t m_type = 0, m_version = 1;  // both persisted, in this order; the flag is not
  bool m_tripleVertexEps = false;
};

class TessellationTols {  // how finely to sample a curve
 public:
  TessellationTols();                                   // = TessellationTols(TessEpsCntrl())
  TessellationTols(TessEpsCntrl const&);                // (t, v, a)
  TessellationTols(TessEpsCntrl const&, double angle);  // (t, v, angle)
  explicit TessellationTols(double chord);              // (chord, 0, 15 degrees)
  TessellationTols(double chord, double vertexTol, double angle);
  double getChordTol() const;
  double getVertexTol() const;
  double getAngleTol() const;
};

struct ContinuityInfo {
  double param;
  int continuity;
};                                                      // -1 gap, 0 position only, 1 tangent, 2 curvature
class SplineContinuityToleranceInfo : public AObject {  // limits for the continuity tests; subclassed by the module
 public:                                                // slots 3 to 5, behind AObject's three
  virtual double getTol() const;                        // default v
  virtual double getDerivTolMultiplier() const;         // 1.0
  virtual double getDeriv2TolMultiplier() const;        // 1.0
};
