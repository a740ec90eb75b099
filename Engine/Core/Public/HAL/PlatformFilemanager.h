#pragma once

#include "HAL/PlatformFileManager.h"
