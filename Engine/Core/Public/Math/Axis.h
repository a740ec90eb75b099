#pragma once

#include "CoreTypes.h"

/** Names one of the three axes. */
namespace EAxis
{
	enum Type
	{
		None,
		X,
		Y,
		Z,
	};
}
