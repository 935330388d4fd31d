// Drawings of a model as SVG files, without its hidden lines.
#pragma once

#include <string>

#include "pictor/draw/GView.h"
#include "pictor/nodes/GGroup.h"

// Hidden seams that are outlines in this view are shown.
void showOutlines(GGroup const& model, GView const& view);

// Draws the representations in the model on a page from (0, -height) to (width, 0), in dots of a thousandth of an inch.
// Lines become thick from that depth on.
void writeDrawing(std::string const& path, GGroup const& model, GView const& view, int width, int height,
                  double thickFrom = 1e30);
