#include "gnodeutil/visitors/FaceTransparency.h"

#include "pictor/draw/StyleSettings.h"
#include "topology/faces/Face.h"

void FaceTransparency::setStyleSettings(StyleSettings const* settings) {
  m_categoryTable = settings ? settings->getCategoryTable() : nullptr;
  m_materialTable = m_categoryTable ? settings->getMaterialTable() : nullptr;
}

bool FaceTransparency::isTransparent(Face const& face) const {
  if (!hasTables()) return false;
  ElementId id = m_ovrMaterialId != -1 ? m_ovrMaterialId : face.getRenderStyleId();
  if (id == -1) {
    CategoryRec const* const rec = m_categoryTable->getRec(face.getGStyleId());
    if (!rec || rec->materialId == -1) return false;
    id = rec->materialId;
  }
  Material const* const material = m_materialTable->getMaterial(id);
  Material const* const used = material ? material : m_materialTable->getDefaultMaterial();
  return used && used->isTransparent();
}
