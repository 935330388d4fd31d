// Maps from the parameters of a surface to the plane in which a face is triangulated, where distances are nearer to those
// in space.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Surface;

enum DomainMapType : int {
  DOMAIN_MAP_IDENTITY = 0,
  DOMAIN_MAP_SCALE = 1,
  DOMAIN_MAP_QUADRATIC = 2,
};

// A map works after its first successful init. It keeps nothing of the surface. Serves one thread at a time.
class DomainMap {
 public:
  virtual ~DomainMap() = default;
  virtual DomainMapType getDomainMapType() const = 0;

  // Takes the surface's envelope, and its scales from the middle of that. When asked for a convex map, a quadratic one
  // keeps off lines that would become points; the others are convex anyway.
  virtual Err init(Surface const* surface, bool requireConvex);

  // In place, there and back.
  virtual Err mapPoints(Arr<double[2]>& points) const = 0;
  virtual Err reverseMapPoints(Arr<double[2]>& points) const = 0;
  // Steps of the parameters; either may be null. One of 1e30 or more, which is no limit, stays.
  virtual Err mapDeltaUV(double* du, double* dv) const;
  // A length in the model.
  virtual Err mapWorldSizeToPS(double* size) const;

  // Whether the image of the envelope is convex, so that straight lines in it stay within.
  virtual bool isConvex() const = 0;
  // Makes the plane larger along u and v. Factors from 1e-9 to 1e30, both excluded.
  virtual Err stretch(double uFactor, double vFactor);
  // The parameter lines in the envelope that the map draws together into a point. One of the arrays may be null.
  virtual Err getSingularCoords(Arr<double>* uCoords, Arr<double>* vCoords) const;

 protected:
  DomainMap() = default;
  DomainMap(DomainMap const&) = default;
  DomainMap& operator=(DomainMap const&) = default;

  bool canStretch(double uFactor, double vFactor) const;
  UV getCentre() const { return (m_corners[0] + m_corners[1]) * 0.5; }

  bool m_initialized = false;
  double m_uScale = 1;
  double m_vScale = 1;
  double m_worldToPSScale = 1;
  UV m_corners[2];  // of the envelope, low and high
};

class IdentityMap : public DomainMap {
 public:
  DomainMapType getDomainMapType() const override { return DOMAIN_MAP_IDENTITY; }
  Err mapPoints(Arr<double[2]>& points) const override;
  Err reverseMapPoints(Arr<double[2]>& points) const override;
  Err mapDeltaUV(double* du, double* dv) const override;
  bool isConvex() const override { return true; }
  Err stretch(double uFactor, double vFactor) override;  // always refused
};

// (u, v) becomes (u uScale, v vScale).
class ScaleMap : public DomainMap {
 public:
  DomainMapType getDomainMapType() const override { return DOMAIN_MAP_SCALE; }
  Err mapPoints(Arr<double[2]>& points) const override;
  Err reverseMapPoints(Arr<double[2]>& points) const override;
  bool isConvex() const override { return true; }
};

// (u, v) becomes (q(v) (u - uCentre), v vScale), with a parabola q: for surfaces on which the lines of constant v differ in
// length, down to the points at poles and apexes.
class QuadraticMap : public DomainMap {
 public:
  DomainMapType getDomainMapType() const override { return DOMAIN_MAP_QUADRATIC; }
  Err init(Surface const* surface, bool requireConvex) override;
  Err mapPoints(Arr<double[2]>& points) const override;
  Err reverseMapPoints(Arr<double[2]>& points) const override;
  bool isConvex() const override;
  Err stretch(double uFactor, double vFactor) override;
  Err getSingularCoords(Arr<double>* uCoords, Arr<double>* vCoords) const override;

  // How far lines of constant u lean over in the plane, at worst: along u for each unit along v.
  double getLean() const;
  UV mapPoint(UV const& uv) const { return {scaleAt(uv.v) * (uv.u - getCentre().u), m_vScale * uv.v}; }

 private:
  double scaleAt(double v) const { return (m_coeffs[0] * v + m_coeffs[1]) * v + m_coeffs[2]; }

  double m_coeffs[3] = {0, 0, 0};  // of q, the square's first
};
