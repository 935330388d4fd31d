// One surface of each kind, also with a left-handed frame and with a false orientation flag, for checks that hold for all.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "basalt/Vectors.h"
#include "pictor/curves/GArc.h"
#include "pictor/curves/GHermiteSpline.h"
#include "pictor/curves/GLine.h"
#include "surfaces/ConeSurf.h"
#include "surfaces/CylSurf.h"
#include "surfaces/Plane.h"
#include "surfaces/SurfRev.h"

struct SurfaceKind {
  std::string name;
  std::function<Owner<Surface>()> make;
  double lo[2], hi[2];  // a regular part of the parameter domain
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
  inWorld->transform(Trf(f.m_x, f.m_y, f.m_z, f.m_origin));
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

inline std::vector<SurfaceKind> getSurfaceKinds() {
  std::vector<SurfaceKind> kinds;
  auto const add = [&kinds](std::string const& name, UV lo, UV hi, std::function<Owner<Surface>(Frame const&)> make) {
    for (bool const leftHanded : {false, true})
      for (bool const oriented : {true, false})
        kinds.push_back({name + (leftHanded ? "LeftHanded" : "") + (oriented ? "" : "Reversed"),
                         [=] {
                           Owner<Surface> surface = make(getObliqueFrame(leftHanded));
                           if (!oriented) surface->reverseOrientation();
                           return surface;
                         },
                         {lo.u, lo.v},
                         {hi.u, hi.v}});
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
  return kinds;
}
