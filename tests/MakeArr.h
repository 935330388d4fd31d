// Arrays of the module from lists.
#pragma once

#include <initializer_list>
#include <vector>

#include "basalt/containers/Arr.h"

template <class T>
Arr<T> makeArr(std::vector<T> const& items) {
  Arr<T> arr;
  for (T const& item : items) arr.append(item);
  return arr;
}
// T can't be deduced from a braced list for the vector parameter above, so lists need this
// overload.
template <class T>
Arr<T> makeArr(std::initializer_list<T> items) {
  return makeArr(std::vector<T>(items));
}
