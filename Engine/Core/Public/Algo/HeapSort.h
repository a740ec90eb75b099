#pragma once

#include "Algo/Heap.h"
