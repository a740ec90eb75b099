#pragma once

#include "Templates/Less.h"
