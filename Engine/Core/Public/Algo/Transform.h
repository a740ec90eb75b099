#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Adds what Trans makes of each element to the output. */
	template<typename InputType, typename OutputType, typename TransformType> void Transform(InputType&& Input, OutputType&& Output, TransformType Trans)
	{
		for (auto&& Value : Input)
			Output.Add(Invoke(Trans, Value));
	}
}
