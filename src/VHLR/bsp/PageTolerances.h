// Lengths on the page that the hidden-line engine works with.
#pragma once

// Where points count as one; kept in single precision, as the cells are.
constexpr double PAGE_EPS = 3e-5f;
// Along its major axis. What is shorter is never split, and visible rests up to this length beside hidden ones go.
constexpr double SHORT_LINE = 0.5;
// Where a corner lies on a line along an axis at which its polygon is cut.
constexpr double AXIS_EPS = 1e-9;
