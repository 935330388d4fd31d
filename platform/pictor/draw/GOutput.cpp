/*
 * Supplies the do-nothing base of all outputs, so that a target overrides just the kinds of
 * geometry it takes, and fills the draw info of an image from its node.
 */
#include "pictor/draw/GOutput.h"

#include "pictor/draw/GImage.h"

double const GOutput::g_params[2] = {0, 1};

GContextImageDrawInfo::GContextImageDrawInfo(GImage const& image, MFCView*, ObjectType, ViewportRotation::Enum)
    : hasImage(image.m_hasData), trf(image.m_trf), width(image.m_width), height(image.m_height) {
  // Reads x, y and z as three consecutive doubles, so XYZ must keep that layout.
  std::copy_n(&image.m_u.x, 3, u);
  std::copy_n(&image.m_v.x, 3, v);
}

GOutput::~GOutput() = default;
void GOutput::drawPolymesh(FacetedTopology const*) {}
void GOutput::drawTriangle(double const*, double const*, double const*) {}
void GOutput::drawPolyline(Arr<double[3]> const&, double const*, double const*, bool) {}
void GOutput::drawRegion(Arr<int> const&, Arr<double[3]> const&) {}
void GOutput::drawLine(double const*, double const*, double const*) {}
void GOutput::drawPoint(double const*) {}
void GOutput::drawOutline(Outline const&) {}
void GOutput::drawBitmap(GContextBitmapDrawInfo const&) {}
void GOutput::drawPointCloud(GContextPointCloudDrawInfo const&) {}
