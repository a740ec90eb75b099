#pragma once

#include "Internationalization/Text.h"
#include "Templates/ValueOrError.h"

struct FExpressionError
{
	FText Text;
};

/**
 * Works out what a player types into a number field: + - * / % ^ (power), ` (square root), brackets and signs.
 *
 * An expression that starts with "+=", "-=", "*=" or "/=" goes on from the value that the field has.
 */
class CORE_API FBasicMathExpressionEvaluator
{
public:
	TValueOrError<double, FExpressionError> Evaluate(const TCHAR* Expression, double ExistingValue = 0) const;
};
