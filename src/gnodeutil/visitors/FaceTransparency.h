// Which faces a ray passes through because of their material.
#pragma once

#include "basalt/system/ElementId.h"

class CategoryTable;
class Face;
class MaterialTable;
class StyleSettings;

class FaceTransparency {
 public:
  ElementId m_ovrMaterialId;  // the material of all faces; -1: each has its own

  void setStyleSettings(StyleSettings const* settings);  // not owned
  bool hasTables() const { return m_categoryTable && m_materialTable; }
  bool isTransparent(Face const& face) const;  // never without tables

 private:
  CategoryTable const* m_categoryTable = nullptr;
  MaterialTable const* m_materialTable = nullptr;
};
