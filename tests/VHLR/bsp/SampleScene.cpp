/*
 * Fills a tree with faces and paints it against a background made at the end. The tree gets plain
 * pointers, while m_faces owns the faces.
 */
#include "VHLR/bsp/SampleScene.h"

RefPtr<GPolymeshAttrVhlr> SampleScene::makeAttr(uint32_t color, uint32_t flags, uint32_t elementFlags) {
  // The index that the next face will get, so a face has to be added before the next makeAttr, or
  // two would share a number.
  int const number = m_faces.size();
  RefPtr<GElementAttrVhlr> const element = makeElementAttr(m_viewport.get(), number, SiftModelDefault, elementFlags);
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(element.get(), color);
  attr->m_flags = flags;
  attr->m_entityNumber = number;
  return attr;
}

GBspTreeObjVhlrBase* SampleScene::add(Owner<GBspTreeObjVhlrBase> face) {
  // Before the move, which empties face.
  m_tree.insert(face.get());
  m_faces.append(std::move(face));
  return m_faces[m_faces.size() - 1];
}

GBspTreeObjVhlrBase* SampleScene::addSquare(double low, double z, uint32_t color) {
  return add(makeRectangle(makeAttr(color).get(), {low, low}, {low + 10, low + 10}, z));
}

void SampleScene::paint() {
  RefPtr<GElementAttrVhlr> const element = makeElementAttr(m_viewport.get(), /*elementId=*/-1, SiftNone);
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(element.get(), m_output.getBkColor());
  m_background = makeRectangle(attr.get(), {0, 0}, {1, 1}, m_viewport->m_minZ - 0.5);
  m_tree.sortAndPaint(*m_background);
}
