// What the drawing code draws into: lines and meshes go to the hidden-line engine, the rest to the host's output.
#pragma once

#include "pictor/draw/GOutput.h"

class GContextVhlr;

class GOutputGdiVhlr : public GOutput {
 public:
  explicit GOutputGdiVhlr(GContextVhlr* context) : m_context(context) {}  // not owned

  void drawPolymesh(FacetedTopology const* mesh) override;
  void drawTriangle(double const a[3], double const b[3], double const c[3]) override;
  void drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2],
                    bool filled) override;
  void drawRegion(Arr<int> const& counts, Arr<double[3]> const& points) override;
  void drawLine(double const p0[3], double const p1[3], double const params[2]) override;
  void drawPoint(double const p[3]) override;
  void drawOutline(Outline const& outline) override;
  void drawBitmap(GContextBitmapDrawInfo const& info) override;
  void drawPointCloud(GContextPointCloudDrawInfo const& info) override;

 private:
  GContextVhlr* const m_context;
};

// Takes lines alone.
class GSolidOutputGdiVhlr : public GOutput {
 public:
  explicit GSolidOutputGdiVhlr(GContextVhlr* context) : m_context(context) {}  // not owned

  void drawPolymesh(FacetedTopology const* mesh) override;
  void drawTriangle(double const a[3], double const b[3], double const c[3]) override;
  void drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2],
                    bool filled) override;
  void drawRegion(Arr<int> const& counts, Arr<double[3]> const& points) override;
  void drawLine(double const p0[3], double const p1[3], double const params[2]) override;
  void drawPoint(double const p[3]) override;
  void drawOutline(Outline const& outline) override;
  void drawBitmap(GContextBitmapDrawInfo const& info) override;
  void drawPointCloud(GContextPointCloudDrawInfo const& info) override;

 private:
  GContextVhlr* const m_context;
};
