// The font of a text at its size.
#pragma once

#include <memory>

#include "pictor/draw/TextFont.h"

class TextOutline;

class TextOutlineDC {
 public:
  explicit TextOutlineDC(TextOutline const& text);
  TextFont const* getFont() const { return m_font.get(); }  // null: the machine has none
  double getScale() const { return m_scale; }               // from the font's logical units to the model
  double getSpaceWidth() const { return m_spaceWidth; }     // in the model

 private:
  std::shared_ptr<TextFont const> m_font;
  double m_scale, m_spaceWidth = 1;
};
