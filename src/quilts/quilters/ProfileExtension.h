// What lies beyond an end of the profile of a surface of revolution.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "quilts/patches/QuiltPatch.h"

class GLine;
class SurfRev;

// Continues the profile straight, row by row. A first row takes its speed from that at the end to the average, which the rows
// behind it keep. Where the line meets the axis, or where the profile ended there, all further rows are that pole.
class ProfileExtension {
 public:
  // The average speed is the profile's. The extension takes ids for its poles from the counter.
  ProfileExtension(SurfRev const& seed, int end, double averageSpeed, int& idCounter);

  // Up to a value of v beyond the end, if it lies there. The seed's own patch is told of a pole at the end.
  Err extendTo(double bound, QuiltPatch& seedPatch);

  Arr<double>& getDividers() { return m_dividers; }         // outwards, from the end of the profile
  OwnerArr<QuiltPatch>& getPatches() { return m_patches; }  // one less

 private:
  struct Stretch {
    double length;
    bool meetsAxis;
    bool isCut;  // it would go on beyond the axis
  };

  double getEndParam() const { return m_params[m_end]; }
  Stretch findStretch(double plannedLength) const;
  void startPole(QuiltPatch& patch);
  void addRay(double bound);
  Err addSpeedEqualizer();
  Err addEqualizerRow(Stretch const& stretch, double speed, double farSpeed, double nextDivider);
  Err addStraightRow();
  Err addRowBeyondAxis(double bound);
  XYZ getFarPnt(Stretch const& stretch) const;
  GLine makeLine(Stretch const& stretch) const;
  void addRow(Stretch const& stretch, GCurve& profile, double nextDivider);

  // Points and vectors in coordinates of the seed's frame: x is the distance from the axis, z runs along it.
  SurfRev const& m_seed;
  int const m_end;
  double const m_sign;  // of v outwards
  int& m_idCounter;
  double m_params[2];
  double const m_averageSpeed;
  double m_speed;  // at the end of the profile
  XYZ m_pnt;       // how far the extension has come
  XYZ m_deriv;
  XYZ m_tangent;  // along growing v
  double m_room = 0;
  bool m_isAtPole = false;
  bool m_headsForAxis = false;
  int m_singulId = NO_SINGULARITY;  // of the pole that has been met
  XYZ m_pole;                       // in space
  Trf m_toWorld;
  Arr<double> m_dividers;
  OwnerArr<QuiltPatch> m_patches;
};
