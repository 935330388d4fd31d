// The tolerance set of a geometry and how finely curves are sampled.
#pragma once

#include <cstdint>

#include "basalt/Objects.h"

// One set serves every operation, and the numbers lean on each other:
// - VertexEps² stays above 1e-9, because squared distances are compared with that, and 2 VertexEps within 1e-4.
// - VertexEps < TessTol < 0.1, so that stored edge points stay within TessTol of their curve.
// - 2 VertexEps < ShortCurveTol, which no thickness that the public interface accepts goes below.
struct TessDefaults {
  static constexpr double VertexEps = 5e-5;
  static constexpr double TessTol = 1.0 / 1536;
  static constexpr double TessAngleTol = 0.2617993877991492;  // 15 degrees
  static constexpr double ShortCurveTol = 0.0026041666640625;
  static constexpr double FineTessTol = 2.5e-5;  // not above VertexEps
};

// A plain record that geometries store by value. Type 1 is the finer set of region polygons, all others are the default.
// Version 0 asks for the old intersection rules.
class TessEpsCntrl {
  A_RUNTIME_PLAIN(TessEpsCntrl)

 public:
  TessEpsCntrl();                                                 // type 0, newest version
  explicit TessEpsCntrl(int type, int const* version = nullptr);  // null: the newest version

  double getVertexEps() const;
  double getTessTol() const;
  double getTessAngleTol() const;
  double getShortCurveTol() const;
  int getType() const { return m_type; }
  int getVersion() const { return m_version; }
  void setVersion(int version) { m_version = version; }
  // Asks callers that heed it to use three times the vertex tolerance. Not stored.
  bool getTripleVertexEps() const { return m_tripleVertexEps; }
  void setTripleVertexEps(bool triple) { m_tripleVertexEps = triple; }
  bool operator==(TessEpsCntrl const& other) const;  // type and version

 private:
  int32_t m_type = 0, m_version = 1;
  bool m_tripleVertexEps = false;
};

// How finely to sample a curve. The vertex tolerance never changes a count. An angle that isn't above 0 and at most a full
// turn means no limit.
class TessellationTols {
 public:
  TessellationTols();
  TessellationTols(TessEpsCntrl const& tols);
  TessellationTols(TessEpsCntrl const& tols, double angle);
  explicit TessellationTols(double chord);
  TessellationTols(double chord, double vertexTol, double angle);

  double getChordTol() const { return m_chordTol; }
  double getVertexTol() const { return m_vertexTol; }
  double getAngleTol() const { return m_angleTol; }

 private:
  double m_chordTol, m_vertexTol, m_angleTol;
};

// How smoothly two spans of a spline meet: -1 gap, 0 position only, 1 tangent, 2 curvature.
struct ContinuityInfo {
  double param;
  int continuity;
};

// Limits for the continuity tests.
class SplineContinuityToleranceInfo : public AObject {
 public:
  virtual double getTol() const;
  virtual double getDerivTolMultiplier() const;
  virtual double getDeriv2TolMultiplier() const;
};
