#pragma once

#include "CoreMinimal.h"

/** The generations of graphics hardware that a renderer can ask for. */
namespace ERHIFeatureLevel
{
	enum Type : int
	{
		ES3_1,
		SM5,
		SM6,
	};
}

/** The feature level at which every world is rendered. */
inline constexpr ERHIFeatureLevel::Type GMaxRHIFeatureLevel = ERHIFeatureLevel::SM5;
