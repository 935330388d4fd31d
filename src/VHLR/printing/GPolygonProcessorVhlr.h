// Collects the visible fragments of faces by element, face and colour, and draws them as they are or united.
#pragma once

#include <cstdint>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/GPolygonVhlr.h"
#include "pictor/draw/DrawTypes.h"

class GContextVhlr;

class GStorePolygonVhlr {
 public:
  RefPtr<GPolymeshAttrVhlr> m_attr;
  Arr<double[3]> m_points;
  Arr<double[2]> m_uvs;  // empty: none

  explicit GStorePolygonVhlr(GPolygonVhlr const& polygon);
};

struct GFaceStorageVhlr {
  crs::Map<uint32_t, OwnerArr<GStorePolygonVhlr>> m_colors;  // without transparencies
  bool m_allHaveUVs = true;
};

struct GElementStorageVhlr {
  crs::Map<int64_t, GFaceStorageVhlr> m_faces;  // by face id
};

class GPolygonProcessorVhlr {
 public:
  GPolygonProcessorVhlr(GContextVhlr* context, bool combinePolygons);  // not owned
  virtual ~GPolygonProcessorVhlr();

  GContextVhlr* getContext() const { return m_context; }
  bool getCombinePolygons() const { return m_combinePolygons; }

  void preDrawViewport(SiftLayer, bool) {}
  void preDrawViewportPass(SiftLayer) {}
  void postDrawViewport() {}
  void postDrawViewportPass(SiftLayer) {}

  void addPolygon(Owner<GPolygonVhlr> polygon);
  // Draws the polygons of an element and forgets them. -1: of all elements, by their paint order, then by ids.
  void flush(ElementId element);

 private:
  void drawElement(GElementStorageVhlr& element);
  void drawFace(GFaceStorageVhlr& face);  // polygon by polygon

  using ElementsVhlr = crs::Map<int, GElementStorageVhlr>;  // -1: of no element
  crs::Map<int, ElementsVhlr> m_elements;                   // by paint order
  GContextVhlr* const m_context;
  bool const m_combinePolygons;
};
