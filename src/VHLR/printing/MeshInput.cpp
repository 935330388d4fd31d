// Meshes and faces enter the hidden-line engine, and hide what is behind them. Those of tags are only painted.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "VHLR/printing/MeshFaces.h"
#include "VHLR/printing/PrintingModes.h"
#include "pictor/draw/DrawDebugModes.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/brep/GFace.h"
#include "surfaces/SurfaceType.h"

// There a closed body shows nothing but facets that are turned away.
static bool mayBeSeenFromInside(FacetedTopology const& mesh, GView const& view) {
  if (view.getProjectionMethod() != ProjectionPerspective) return false;
  XYZ eye;
  view.getEyePoint(eye);
  Outline box;
  return mesh.getOutline(&box) && box.contains(eye);
}

void GContextVhlr::drawPolymesh(FacetedTopology const* mesh) {
  if (m_disableTriangles) {
    if (getExport()) exportEnt(/*node=*/nullptr);
    return;
  }
  if (!m_processor) return;

  GView const& view = *getGView();
  bool const isReversed = view.isMirrored() != view.isDepthNegated();
  auto const isTwoSided = [&] {
    return mesh->admitsBackFacets() &&
           (mayBeSeenFromInside(*mesh, view) || hasFineFront(*mesh, m_xyzs, isReversed) || !closesOffBodies(*mesh));
  };
  RefPtr<GPolymeshAttrVhlr> const attr = createPolymeshAttr();
  if (attr->m_elementAttr->m_flags & GElementAttrVhlr::EF_TAG) {
    if (DebugModes::UnionAnnotationPolymeshesInVHLR.isSet()) attr->m_flags |= GPolymeshAttrVhlr::PF_UNION;
    findPagePoints(mesh->getPoints());
    m_processor->tracePolymesh(attr.get(), mesh, m_xyzs, isTwoSided(), isReversed);
  } else {
    bool const hasUVs = findPagePointsAndParams(*mesh, *attr);
    m_processor->addPolymesh(attr.get(), mesh, m_xyzs, m_uvs, hasUVs, isTwoSided(), isReversed);
  }
  m_numDrawnTraingles += mesh->numFacets();
  m_xyzs.clear();
  m_uvs.clear();
}

bool GContextVhlr::findPagePointsAndParams(FacetedTopology const& mesh, GPolymeshAttrVhlr const& attr) {
  Arr<double[2]> const& uvs = mesh.getInternalUVsDouble();
  bool const isOfExportedFace = getExport() && m_crFace && !uvs.empty() && uvs.size() == mesh.numPoints();
  if (!isOfExportedFace) {
    findPagePoints(mesh.getPoints());
    return false;
  }

  Arr<double[3]> points = mesh.getPoints();
  if (m_crFace->surfaceType() == SURF_TYPE_PLANE && DebugModes::GfxUseFloatFacetedTopolForVHLR.isSet()) {
    Trf const* const place = getGeomContext()->localTrf;
    for (int i = 0; i < points.size(); ++i) {
      m_crFace->evaluate(uvs[i], points[i], nullptr, nullptr, nullptr);
      if (place) place->transformPoint(points[i]);
    }
  }
  bool const wantsUVs = (attr.m_flags & GPolymeshAttrVhlr::PF_KEEP_BACKGROUND) != 0;
  if (wantsUVs) {
    m_uvs = uvs;
    // Between points on the page only divided parameters are linear.
    if (getGView()->getProjectionMethod() == ProjectionPerspective)
      for (int i = 0; i < uvs.size(); ++i)
        for (double& param : m_uvs[i]) param = localToPage(param, points[i]);
  }
  findPagePoints(points);
  return wantsUVs;
}

void GContextVhlr::drawRegion(Arr<int> const& counts, Arr<double[3]> const& points) {
  m_host->output()->drawRegion(counts, points);
}

void GContextVhlr::drawOutline(Outline const& outline) { m_host->output()->drawOutline(outline); }
