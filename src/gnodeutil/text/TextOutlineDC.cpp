#include "gnodeutil/text/TextOutlineDC.h"

#include "gnodeutil/text/TextOutline.h"

static constexpr double CELL_HEIGHT = 100;  // of a font, in logical units

TextOutlineDC::TextOutlineDC(TextOutline const& text)
    : m_font(TextFont::open(text.getFontName(), text.isBold(), text.isItalic())),
      m_scale(text.getFontHeight() / CELL_HEIGHT) {
  if (m_font) m_spaceWidth = m_font->getSpaceWidth() * m_scale;
}
