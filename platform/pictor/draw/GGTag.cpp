/*
 * Registers the tag's two fields with the class table and gives tags from either constructor the
 * type VT_TAG.
 */
#include "pictor/draw/GGTag.h"

A_CLASS(GGTag, ADDTable{8, 0, {A_FIELD(GGTag, m_anchor), A_FIELD(GGTag, m_checkVisibility)}})

GGTag::GGTag() { setVisibleType(VT_TAG); }
GGTag::GGTag(double const anchor[3], bool checkVisibility) : m_anchor(anchor), m_checkVisibility(checkVisibility) {
  setVisibleType(VT_TAG);
}
GNodeType GGTag::getGNodeType() const { return GNT_TAG; }
