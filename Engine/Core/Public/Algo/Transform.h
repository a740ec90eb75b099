#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Calls Trans for each element of the input, and adds the results to the output. */
	template<typename InputType, typename OutputType, typename TransformType> void Transform(InputType&& Input, OutputType&& Output, TransformType Trans)
	{
		for (auto&& Value : Input)
			Output.Add(Invoke(Trans, Value));
	}
}
