/*
 * Appends the elements, or those that the predicate accepts, to the output in range order. The
 * output must not be the input, which would grow while it is iterated.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename InputType, typename OutputType> void Copy(const InputType& Input, OutputType& Output)
	{
		for (const auto& Value : Input)
			Output.Add(Value);
	}
	template<typename InputType, typename OutputType, typename PredicateType> void CopyIf(const InputType& Input, OutputType& Output, PredicateType Predicate)
	{
		for (const auto& Value : Input)
		{
			if (Invoke(Predicate, Value))
				Output.Add(Value);
		}
	}
}
