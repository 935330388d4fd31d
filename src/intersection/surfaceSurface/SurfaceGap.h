// Distances of points from a surface, with the way along which they grow.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class AxialSurface;
class GCurve;
class SurfRev;
class Surface;

// Planes count without end. So do straight and round profiles of what turns about an axis, but only on one side of it;
// other profiles end at their bounds. Any other surface is as large as its projections answer for.
class SurfaceGap {
 public:
  explicit SurfaceGap(Surface const& surface);

  struct Gap {
    double size = 0;               // below 0 on one side of the surface
    XYZ way;                       // unit: a step along it adds its length to the size
    bool atBorder = false;         // nearest is an end of the surface or an apex: there the size has no sign
    double radius = UNSET_DOUBLE;  // the smallest one at which the surface bends at the nearest point; 0 at an apex
  };
  Err measure(XYZ const& pnt, Gap* gap) const;

 private:
  enum class Kind { plane, straightProfile, roundProfile, profile, other };

  // In the half-plane of a profile: across the axis, along it.
  struct ProfilePnt {
    double x, z;
  };
  struct ProfileGap {
    double size;
    ProfilePnt way;
    bool atBorder;
    double radius = UNSET_DOUBLE;  // of the profile
  };
  void readStraightProfile(AxialSurface const& surface, ProfilePnt const& start, ProfilePnt const& dir);
  void readProfile(SurfRev const& surface);
  ProfileGap measureFromLine(ProfilePnt const& pnt) const;
  ProfileGap measureFromCircle(ProfilePnt const& pnt) const;
  Err measureFromProfile(ProfilePnt const& pnt, ProfileGap* gap) const;
  Err measureByProjection(XYZ const& pnt, Gap* gap) const;
  static ProfileGap measureFromEnd(ProfilePnt const& pnt, ProfilePnt const& end);

  Surface const& m_surface;
  Kind m_kind = Kind::other;
  XYZ m_origin, m_axis;       // of a plane: its normal
  ProfilePnt m_start, m_dir;  // a straight profile; m_start is also the centre of a round one
  double m_radius = 0;
  GCurve const* m_profile = nullptr;
  BoundedArr<double, 2> m_apexes;  // where the profile meets the axis, but not at a right angle: heights on it
};
