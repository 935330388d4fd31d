// The intersection of a surface quilt with a surface, or with curves extruded along the normal of a plane.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class ADumpContext;
class CurveLoop;
class FaceDomainSurfaceIntersection;
class GCurve;
class GNode;
class Plane;
class Surface;
class SurfaceQuilt;
class SurfaceQuiltLoop;
class TessEpsCntrl;

// Made ready once for a quilt, which it doesn't own, then used as often as needed.
class SurfaceQuiltIntersector {
 public:
  enum EndType : int { FreeEnd = 0, SingularCorner = 1, RegularCorner = 2, OnUBoundingCurve = 3, OnVBoundingCurve = 4 };

  static constexpr int DUPLICATE = -999;

  // How the ends of a loop found on one patch join those of others. Two ends that join name each other; the ends of a closed loop
  // join too.
  struct SniAdjDesc {
    struct End {
      EndType m_endType = FreeEnd;
      int m_elemId = -1;  // the corner or the bounding curve
      double m_endPnt[3] = {0, 0, 0};
      int m_adjEnd = -1;
      int m_adjLoop = -1;
    };
    End m_ends[2];
    int m_chainIdx = -1;  // the output loop that took this one, or DUPLICATE
  };

  SurfaceQuiltIntersector(SurfaceQuiltIntersector const& other) = default;
  SurfaceQuiltIntersector& operator=(SurfaceQuiltIntersector const& other) = default;
  virtual ~SurfaceQuiltIntersector();

  virtual bool isSet() const;
  virtual void clear();
  virtual Err init(SurfaceQuilt const* quilt, TessEpsCntrl const& epsCntrl, Envelope const* env,
                   OwnerArr<GNode>* dbgNodes) = 0;
  virtual void dump(ADumpContext& context) const;
  // Either with a surface, or with curves and the plane that they are extruded from.
  virtual Err computeIntersection(bool nonBaseOnly, Surface const* surf, Arr<GCurve const*> const* extrusionCurves,
                                  Plane const* plane, OwnerArr<SurfaceQuiltLoop>& loops, double tol,
                                  bool baseConnectedOnly, bool openOnly, OwnerArr<GNode>* dbgNodes) const = 0;

  // Open loops beyond the seed surface.
  Err findNonBaseIntersection(Surface const* surf, Arr<GCurve const*> const* extrusionCurves, Plane const* plane,
                              OwnerArr<SurfaceQuiltLoop>& loops, OwnerArr<GNode>* dbgNodes) const;
  // Joins the loops of the patches into whole ones: open chains first, then closed loops. nIsolated loops have no end that joins
  // another, nDangling ones have one. The curves move into the output.
  static Err doAggregate(int nIsolated, int nDangling, bool baseConnectedOnly, OwnerArr<SurfaceQuiltLoop>& patchLoops,
                         Arr<SniAdjDesc>& descs, OwnerArr<SurfaceQuiltLoop>& loops);

  SurfaceQuilt const* getQuilt() const { return m_quilt; }
  void getCorners(double (*corners)[2]) const;

 protected:
  SurfaceQuiltIntersector() = default;

  // Takes a quilt, and as working box its patches with a surface, as far as they lie in the envelope, which may be null.
  Err setQuilt(SurfaceQuilt const* quilt, Envelope const* env);

  // What the quilt is intersected with: a surface, or curves and the plane that they are extruded from.
  struct Target {
    Surface const* surf;
    Arr<GCurve const*> const* extrusionCurves;
    Plane const* plane;
  };
  Err checkRequest(Target const& target, bool openOnly) const;
  // Answers with usable loops only. A failure is reported, gives none, and sets the flag.
  static OwnerArr<CurveLoop> intersectDomain(FaceDomainSurfaceIntersection const& domain, Target const& target,
                                             bool& hasFailed);
  static void appendPatchLoop(CurveLoop& found, int patchU, int patchV, OwnerArr<SurfaceQuiltLoop>& patchLoops);
  static bool liesOn(CurveLoop const& found, OwnerArr<SurfaceQuiltLoop> const& loops, double tol);
  static Arr<SniAdjDesc> describeEnds(OwnerArr<SurfaceQuiltLoop> const& patchLoops);
  // ERR_FAILURE when one of them joins another end already.
  static Err joinEnds(Arr<SniAdjDesc>& descs, int loop1, int end1, int loop2, int end2);
  static void countLooseEnds(SniAdjDesc const& desc, int& nIsolated, int& nDangling);
  static void appendBoxSides(Surface const& surface, Envelope const& box, OwnerArr<GNode>& nodes);

  SurfaceQuilt const* m_quilt = nullptr;
  double m_corners[2][2] = {{0, 0}, {0, 0}};   // of the working box in quilt parameters: low, high
  int m_patchRanges[2][2] = {{1, 0}, {1, 0}};  // by axis: first and last patch of that box

 private:
  struct Aggregation;

  bool setAxis(int axis, SurfaceQuilt const& quilt, Envelope const* env);
};
