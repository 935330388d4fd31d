// What a sweep knows of its profile and path, and the checks that no piece of it cuts itself.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"

class CreateSweptSolidOptions;
class CurveLoop;
class GCurve;
class Surface;
class Transport;

// One serves a whole sweep. Where the path is planar and the transports are parallel, the path turns about the z axis of
// the profile's frame at every joint, so that the widths are measured only once.
class SweepValidator {
 public:
  bool m_pathIsPlanar = false;
  bool m_transportsAreParallel = false;
  double m_widthNeg = -1e30;  // the widths and the radius as getProfileWidths gives them, in m_frame
  double m_widthPos = -1e30;
  double m_radius = 0;
  bool m_widthsCached = false;
  TessEpsCntrl m_tessEpsCntrl;
  OwnerArr<CurveLoop> const* m_pProfileLoops = nullptr;  // as they stand in m_frame
  Frame m_frame;                                         // at the start of the sweep: y along the path
  CreateSweptSolidOptions const* m_pOptions = nullptr;

  // How far the loops reach from the frame's origin to the sides of -x and +x, and their largest distance from it in the
  // plane of x and z. Each output may be null.
  Err getProfileWidths(OwnerArr<CurveLoop> const* loops, Frame const* frame, double* widthNeg, double* widthPos,
                       double* radius);

  // Whether the mitre surfaces of a straight piece meet outside the profile: 0 yes, ERR_ON_BOUNDARY no, ERR_FAILURE unknown.
  int validateMiters(OwnerArr<CurveLoop> const* loops, Frame const* frame, Surface const* startMiter,
                     Surface const* endMiter);

  // Whether a profile can travel along the curve without cutting itself: 0 yes, ERR_BAD_ARGUMENTS no, ERR_UNSUPPORTED the
  // transport isn't parallel on an arc, ERR_FAILURE unknown.
  int validateSweep(GCurve const* pathCurve, Transport const* transport, OwnerArr<CurveLoop> const* loops,
                    Frame const* frame);
  int validateSweepAlongArc(GCurve const* pathCurve, Transport const* transport, OwnerArr<CurveLoop> const* loops,
                            Frame const* frame);
};

// The same measure as SweepValidator::getProfileWidths, always taken anew.
Err computeProfileWidths(SweepValidator const* validator, OwnerArr<CurveLoop> const* loops, Frame const* frame,
                         double* widthNeg, double* widthPos, double* radius);
