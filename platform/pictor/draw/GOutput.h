// Where drawn geometry arrives.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/nodes/brep/FacetedTopology.h"

class GBitmap;
class GContext;
class GImage;
class GPointCloud;

struct GContextBitmapDrawInfo {
  GBitmap const* bitmap = nullptr;
};

struct GContextPointCloudDrawInfo {
  GPointCloud const* cloud = nullptr;
};

// The rectangle that an image covers.
struct GContextImageDrawInfo {
  GContextImageDrawInfo(GImage const& image, MFCView*, ObjectType, ViewportRotation::Enum);

  bool hasImage;
  Trf trf;
  double u[3], v[3];
  double width, height;
};

// Parameters say where on its object a line lies; those of a polyline are spread evenly over its points. The fractions say
// where in the first and in the last segment the polyline starts and ends. The order of the virtual operations is fixed;
// here they do nothing.
class GOutput {
 public:
  virtual ~GOutput();
  virtual void drawPolymesh(FacetedTopology const* mesh);
  virtual void drawTriangle(double const a[3], double const b[3], double const c[3]);
  virtual void drawPolyline(Arr<double[3]> const& pnts, double const params[2], double const fractions[2], bool filled);
  virtual void drawRegion(Arr<int> const& counts, Arr<double[3]> const& pnts);
  virtual void drawLine(double const p0[3], double const p1[3], double const params[2]);
  virtual void drawPoint(double const p[3]);
  virtual void drawOutline(Outline const& box);
  virtual void drawBitmap(GContextBitmapDrawInfo const& info);
  virtual void drawPointCloud(GContextPointCloudDrawInfo const& info);

  static double const g_params[2];  // 0 and 1: the first and the last segment are whole
};

// Passes everything on after the clipper of the context's view has cut it. Filled polylines stay one polygon.
class GClippedOutput : public GOutput {
 public:
  GClippedOutput(GContext* context, GOutput* target) : m_context(context), m_target(target) {}  // neither is owned
  void drawPolymesh(FacetedTopology const* mesh) override;
  void drawTriangle(double const a[3], double const b[3], double const c[3]) override;
  void drawPolyline(Arr<double[3]> const& pnts, double const params[2], double const fractions[2],
                    bool filled) override;
  void drawRegion(Arr<int> const& counts, Arr<double[3]> const& pnts) override;
  void drawLine(double const p0[3], double const p1[3], double const params[2]) override;
  void drawPoint(double const p[3]) override;
  void drawOutline(Outline const& box) override;
  void drawBitmap(GContextBitmapDrawInfo const& info) override;
  void drawPointCloud(GContextPointCloudDrawInfo const& info) override;

 private:
  GContext* m_context;
  GOutput* m_target;
};
