// One surface of each kind, also with a left-handed frame and with a false orientation flag, for checks that hold for all.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "basalt/Vectors.h"
#include "nurbs/NurbsSamples.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

struct SurfaceKind {
  std::string name;
  std::function<Owner<Surface>()> make;
  double lo[2], hi[2];  // a regular part of the parameter domain

  // What a kind doesn't have everywhere.
  bool hasExactIsolines;  // else splines within the vertex tolerance
  bool hasGridDims;
  bool isImported = false;  // no transforms, mesh steps and stored data
};

// An orthonormal frame that is aligned with nothing; z changes sign when left-handed.
inline Frame getObliqueFrame(bool leftHanded) {
  XYZ x(2, 1, -2), y(2, -2, 1);
  x = x * (1.0 / 3);
  y = y * (1.0 / 3);
  XYZ z;
  vecCross(x, y, z);
  return Frame(XYZ(1.5, -2, 0.75), x, y, leftHanded ? -z : z);
}

// The profile is given in coordinates of the frame, whose z is the axis.
inline Owner<SurfRev> revolve(Frame const& f, GCurve const& profile) {
  Owner<GCurve> inWorld = profile.copy();
  (void)inWorld->transform(Trf(f.m_x, f.m_y, f.m_z, f.m_origin));
  return Owner<SurfRev>(new SurfRev(f.m_x, f.m_y, f.m_z, f.m_origin, inWorld.get()));
}

// An arc of radius 2 about (x, 0, 1) from and to an angle above the frame's x direction.
inline GArc getProfileArc(double x, double start, double end) {
  double const range[2] = {start, end};
  return GArc(XYZ(x, 0, 1), 2, XYZ(1, 0, 0), XYZ(0, 0, 1), range);
}

inline GHermiteSpline getProfileSpline() {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(2, 0, -1), XYZ(3, 0, 0.5), XYZ(1.5, 0, 2), XYZ(2, 0, 4)}) pnts.append(pnt);
  return GHermiteSpline(pnts, nullptr, nullptr, false);
}

// The profiles are given in coordinates of the frame; a null one is the point (1, 2, 6).
inline Owner<Surface> rule(Frame const& f, GCurve const* profile1, GCurve const* profile2) {
  XYZ const pnt(1, 2, 6);
  Owner<Surface> surface(new RuledSurf(profile1, pnt, profile2, pnt));
  (void)surface->transform(Trf(f.m_x, f.m_y, f.m_z, f.m_origin));
  if (!surface->getOrientFlag()) surface->reverseOrientation();
  return surface;
}

inline GHermiteSpline getWave(XYZ const& start, double height) {
  Arr<XYZ> pnts;
  for (int i = 0; i < 4; ++i) pnts.append(start + XYZ(2 * i, 0.3 * i, i % 2 * height));
  return GHermiteSpline(pnts, nullptr, nullptr, false);
}

// A wavy sheet over a grid of 4 x 5 nodes, or a dented tube about z with the same nodes, closed in u.
inline Owner<HermiteSurf> getHermiteSurf(bool closed) {
  Arr<XYZ> pnts;
  for (int j = 0; j < 5; ++j)
    for (int i = 0; i < 4; ++i) {
      double const wave = 0.2 * ((i + 2 * j) % 3), angle = i * HALF_PI;
      pnts.append(closed ? XYZ((2 + wave) * std::cos(angle), (2 + wave) * std::sin(angle), j) : XYZ(i, j, wave));
    }
  return HermiteSurf::create(closed ? 5 : 4, 5, pnts, closed, false);
}

// Imported surfaces can't do all that the surfaces of a model can.
inline std::vector<SurfaceKind> getSurfaceKinds(bool withImported = false) {
  std::vector<SurfaceKind> kinds;
  auto const add = [&kinds](std::string const& name, UV lo, UV hi, std::function<Owner<Surface>(Frame const&)> make,
                            bool hasExactIsolines = true, bool hasGridDims = true, bool isImported = false) {
    for (bool const leftHanded : {false, true})
      for (bool const oriented : {true, false})
        kinds.push_back({name + (leftHanded ? "LeftHanded" : "") + (oriented ? "" : "Reversed"),
                         [=] {
                           Owner<Surface> surface = make(getObliqueFrame(leftHanded));
                           if (!oriented) surface->reverseOrientation();
                           return surface;
                         },
                         {lo.u, lo.v},
                         {hi.u, hi.v},
                         hasExactIsolines,
                         hasGridDims,
                         isImported});
  };
  add("Plane", UV(-3, -2), UV(4, 5),
      [](Frame const& f) { return Owner<Surface>(new Plane(f.m_x, f.m_y, f.m_z, f.m_origin)); });
  add("Cylinder", UV(0.1, -2), UV(6.1, 3),
      [](Frame const& f) { return Owner<Surface>(new CylSurf(f.m_x, f.m_y, f.m_z, f.m_origin, 2)); });
  add("Cone", UV(0.1, 0.5), UV(6.1, 4),
      [](Frame const& f) { return Owner<Surface>(new ConeSurf(f.m_x, f.m_y, f.m_z, f.m_origin, 0.6)); });
  add("ConeOpeningBackwards", UV(0.1, 0.5), UV(6.1, 4),
      [](Frame const& f) { return Owner<Surface>(new ConeSurf(f.m_x, f.m_y, f.m_z, f.m_origin, -0.6)); });
  add("RevolvedLine", UV(0.1, 0.2), UV(6.1, 3),
      [](Frame const& f) { return revolve(f, GLine(XYZ(3, 0, -1), XYZ(1, 0, 2))); });
  add("Sphere", UV(0.1, -1.4), UV(6.1, 1.4),
      [](Frame const& f) { return revolve(f, getProfileArc(0, -HALF_PI, HALF_PI)); });
  add("Torus", UV(0.1, -1), UV(6.1, 4), [](Frame const& f) { return revolve(f, getProfileArc(5, -1, 4)); });
  add("RevolvedSpline", UV(0.1, 0.1), UV(6.1, 5), [](Frame const& f) { return revolve(f, getProfileSpline()); });

  add(
      "RuledSkewLines", UV(0, 0), UV(1, 1),
      [](Frame const& f) {
        GLine const line1(XYZ(0, 0, 0), XYZ(4, 0, 0)), line2(XYZ(0, 3, -1), XYZ(5, 4, 2));
        return rule(f, &line1, &line2);
      },
      true, false);
  add(
      "RuledLineArc", UV(0, 0), UV(1, 1),
      [](Frame const& f) {
        GLine const line(XYZ(3, 5, 2), XYZ(-2, 5, 1));
        GArc const arc = getProfileArc(0, 0.5, 3);
        return rule(f, &line, &arc);
      },
      false, false);
  add(
      "RuledSplines", UV(0.02, 0), UV(0.97, 1),
      [](Frame const& f) {
        GHermiteSpline const spline1 = getWave(XYZ(0, 0, 0), 0.5), spline2 = getWave(XYZ(0, 4, 1), -0.8);
        return rule(f, &spline1, &spline2);
      },
      false, false);
  add("ExtrudedSpline", UV(0.02, 0), UV(0.97, 1), [](Frame const& f) {
    GHermiteSpline const spline1 = getWave(XYZ(0, 0, 0), 0.5), spline2 = getWave(XYZ(1, 4, 1), 0.5);
    return rule(f, &spline1, &spline2);
  });
  add(
      "RuledCurvePoint", UV(0.02, 0), UV(0.97, 0.8),
      [](Frame const& f) {
        GHermiteSpline const spline = getWave(XYZ(0, 0, 0), 0.5);
        return rule(f, &spline, nullptr);
      },
      false, false);

  add(
      "Offset", UV(0, 0), UV(1, 1),
      [](Frame const& f) {
        GLine const line(XYZ(3, 5, 2), XYZ(-2, 5, 1));
        GArc const arc = getProfileArc(0, 0.5, 3);
        return Owner<Surface>(new OffsetSurf(rule(f, &line, &arc).get(), 0.3, /*copyEnvelope=*/false));
      },
      false, false);

  auto const addHermite = [&](char const* name, bool closed, UV hi) {
    add(
        name, UV(0.1, 0.15), hi,
        [closed](Frame const& f) {
          Owner<Surface> surface = getHermiteSurf(closed);
          (void)surface->transform(Trf(f.m_x, f.m_y, f.m_z, f.m_origin));
          if (!surface->getOrientFlag()) surface->reverseOrientation();
          return surface;
        },
        false, false);
  };
  addHermite("Hermite", false, UV(2.9, 3.9));
  addHermite("HermiteClosed", true, UV(11.3, 3.9));
  if (withImported)
    add("ImportedNurbs", UV(0.05, 0.05), UV(0.95, 0.95), makeWavyNurbsSurf, false, false, /*isImported=*/true);
  return kinds;
}
