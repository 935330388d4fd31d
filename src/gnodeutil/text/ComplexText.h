// Lines of scripts whose letters depend on each other or run from right to left.
#pragma once

#include "basalt/Text.h"
#include "gnodeutil/text/TextLayoutContext.h"

// Carriage returns break the lines, line feeds don't count. Empty lines move the pen, but get no entry.
void layOutComplexText(Arr<TextLine>& lines, AString const& text, TextLayoutContext& context);
