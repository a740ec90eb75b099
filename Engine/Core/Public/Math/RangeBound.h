#pragma once

#include "Math/Range.h"
