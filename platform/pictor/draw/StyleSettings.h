// The host's tables of styles and materials.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Text.h"

struct Material {
  float transparency = 0;
  bool isTransparent() const { return transparency > 1e-9; }
};

class MaterialTable {
 public:
  crs::Map<ElementId, Material> m_materials;
  Material const* m_defaultMaterial = nullptr;  // not owned

  Material const* getMaterial(ElementId id) const;  // null when unknown
  Material const* getDefaultMaterial() const { return m_defaultMaterial; }
};

struct CategoryRec {
  ElementId materialId;
};

class CategoryTable {
 public:
  crs::Map<ElementId, CategoryRec> m_recs;

  CategoryRec const* getRec(ElementId styleId) const;  // null when unknown
};

class StyleSettings {
 public:
  CategoryTable const* m_categoryTable = nullptr;  // neither is owned, each may be null
  MaterialTable const* m_materialTable = nullptr;

  CategoryTable const* getCategoryTable() const { return m_categoryTable; }
  MaterialTable const* getMaterialTable() const { return m_materialTable; }
};
