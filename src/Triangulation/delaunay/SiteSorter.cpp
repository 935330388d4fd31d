#include "Triangulation/delaunay/SiteSorter.h"

#include <utility>

static bool isBefore(Site const& a, Site const& b, int axis) { return isBefore(a.point.data(), b.point.data(), axis); }

static void sortTwo(std::span<Site> sites, int axis) {
  if (isBefore(sites[1], sites[0], axis)) std::swap(sites[0], sites[1]);
}

void SiteSorter::pointsort(std::span<Site> sites) {
  while (sites.size() > 2) {
    auto const [left, right] = part(sites, 0);
    pointsort(sites.first(left));
    sites = sites.subspan(right + 1);
  }
  if (sites.size() == 2) sortTwo(sites, 0);
}

void SiteSorter::alternateaxes(std::span<Site> sites, int axis) {
  if (sites.size() < 2) return;
  if (sites.size() <= 3) axis = 0;
  size_t const middle = sites.size() / 2;
  pointmedian(sites, static_cast<int>(middle), axis);
  alternateaxes(sites.first(middle), 1 - axis);
  alternateaxes(sites.subspan(middle), 1 - axis);
}

// Puts the site that belongs to the median's place there, lower ones before it and higher ones behind it.
void SiteSorter::pointmedian(std::span<Site> sites, int median, int axis) {
  while (sites.size() > 2) {
    auto const [left, right] = part(sites, axis);
    if (left > median) {
      sites = sites.first(left);
    } else if (right < median - 1) {
      sites = sites.subspan(right + 1);
      median -= right + 1;
    } else {
      return;
    }
  }
  if (sites.size() == 2) sortTwo(sites, axis);
}

// Sites before `left` are not higher than those behind `right`.
SiteSorter::Cut SiteSorter::part(std::span<Site> sites, int axis) {
  int const size = static_cast<int>(sites.size());
  Site const pivot = sites[m_random.choose(size)];
  int left = -1, right = size;
  while (left < right) {
    do ++left;
    while (left <= right && isBefore(sites[left], pivot, axis));
    do --right;
    while (left <= right && isBefore(pivot, sites[right], axis));
    if (left < right) std::swap(sites[left], sites[right]);
  }
  return {left, right};
}
