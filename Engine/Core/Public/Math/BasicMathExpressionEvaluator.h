#pragma once

#include "Internationalization/Text.h"
#include "Templates/ValueOrError.h"

struct FExpressionError
{
	FText Text;
};

/**
 * Evaluates what a player types into a number field: + - * / % ^ (power), ` (square root), brackets and signs.
 *
 * An expression that starts with "+=", "-=", "*=" or "/=" changes the current value of the field.
 */
class CORE_API FBasicMathExpressionEvaluator
{
public:
	TValueOrError<double, FExpressionError> Evaluate(const TCHAR* Expression, double ExistingValue = 0) const;
};
