/*
 * Evaluates arithmetic given as text. Evaluate looks for a leading +=, -=, *= or /=, which applies
 * the rest to ExistingValue, and otherwise computes the text as it stands. The reader's functions
 * descend from sums to single numbers and share one cursor, and brackets lead back to the top.
 * ExpectEnd then rejects leftover text, and a recorded error replaces the value.
 */
#include "Math/BasicMathExpressionEvaluator.h"

#include <cmath>

namespace
{
	/**
	 * Reads an expression from left to right. Each function handles operators that bind closer than those of the function above it.
	 * The first error ends the evaluation.
	 */
	class FExpressionReader
	{
	public:
		explicit FExpressionReader(const TCHAR* Expression)
			: At(Expression)
		{}

		double Sum()
		{
			double Value = Product();
			while (!Error)
			{
				if (Take(u'+'))
				{
					Value += Product();
				}
				else if (Take(u'-'))
				{
					Value -= Product();
				}
				else
				{
					break;
				}
			}
			return Value;
		}

		// Skips white space even when the symbol does not match. Take(0) matches the terminator
		// and steps past it, so nothing may be read after ExpectEnd.
		bool Take(TCHAR Symbol)
		{
			while (FChar::IsWhitespace(*At))
			{
				++At;
			}
			const bool bFound = *At == Symbol;
			At += bFound;
			return bFound;
		}

		// The two symbols must be adjacent. Otherwise the cursor goes back, so that in "+5" the
		// plus is still there for Sign to read.
		bool TakeBoth(TCHAR First, TCHAR Second)
		{
			const TCHAR* Start = At;
			const bool bFound = Take(First) && *At == Second;
			At = bFound ? At + 1 : Start;
			return bFound;
		}

		void ExpectEnd()
		{
			if (!Error && !Take(0))
			{
				Fail(TEXT("Unexpected symbol"));
			}
		}

		double Divide(double Value, double By)
		{
			if (By == 0)
			{
				Fail(TEXT("Division by zero"));
				return 0;
			}
			return Value / By;
		}

		const TCHAR* Error = nullptr;

	private:
		// Keeps the first reason, since outer functions may fail as well while the calls unwind.
		void Fail(const TCHAR* Reason) { Error = Error ? Error : Reason; }

		double Product()
		{
			double Value = Sign();
			while (!Error)
			{
				if (Take(u'*'))
				{
					Value *= Sign();
				}
				else if (Take(u'/'))
				{
					Value = Divide(Value, Sign());
				}
				else if (Take(u'%'))
				{
					const double By = Sign();
					// A zero divisor goes to Divide for its error. The result of fmod has the sign
					// of the left side: -7 % 3 is -1.
					Value = By == 0 ? Divide(Value, By) : std::fmod(Value, By);
				}
				else
				{
					break;
				}
			}
			return Value;
		}

		// A minus binds weaker than a power: -2^2 is -4. Nested brackets, signs, exponents and
		// roots all pass through here, so Depth bounds every kind of recursion.
		double Sign()
		{
			// No player nests brackets this deeply, and more of them would overflow the stack.
			if (++Depth > 200)
			{
				Fail(TEXT("Too many brackets"));
			}
			double Value = 0;
			if (!Error)
			{
				Value = Take(u'-') ? -Sign() : Take(u'+') ? Sign() : Power();
			}
			--Depth;
			return Value;
		}

		// Reading the exponent with Sign allows 2^-1 and groups from the right: 2^3^2 is 2^9 =
		// 512.
		double Power()
		{
			const double Value = Operand();
			return !Error && Take(u'^') ? std::pow(Value, Sign()) : Value;
		}

		double Operand()
		{
			if (Take(u'('))
			{
				const double Value = Sum();
				if (!Take(u')'))
				{
					Fail(TEXT("Missing closing bracket"));
				}
				return Value;
			}
			if (Take(u'`'))
			{
				// The root covers a signed power but no product or sum: `9^2 is 9, and `9+7 is 10.
				const double Value = Sign();
				if (Value < 0)
				{
					Fail(TEXT("Square root of a negative number"));
				}
				return Value < 0 ? 0 : std::sqrt(Value);
			}
			return Number();
		}

		double Number()
		{
			const TCHAR* Begin = At;
			int32 NumDigits = 0;
			// Accepts "1." and ".5" but not a lone point. In "1.2.3" it stops before the second
			// point, which ExpectEnd then reports.
			for (bool bPoint = false; FChar::IsDigit(*At) || (*At == u'.' && !bPoint); ++At)
			{
				NumDigits += *At != u'.';
				bPoint |= *At == u'.';
			}
			if (!NumDigits)
			{
				Fail(TEXT("A number was expected"));
				return 0;
			}
			return FCString::Atod(*FString(static_cast<int32>(At - Begin), Begin));
		}

		const TCHAR* At;
		int32 Depth = 0;
	};
}

TValueOrError<double, FExpressionError> FBasicMathExpressionEvaluator::Evaluate(const TCHAR* Expression, double ExistingValue) const
{
	FExpressionReader Reader(Expression);
	double Result;
	if (Reader.TakeBoth(u'+', u'='))
	{
		// The rest is summed before it is applied: "*=2+3" on 4 gives 20.
		Result = ExistingValue + Reader.Sum();
	}
	else if (Reader.TakeBoth(u'-', u'='))
	{
		Result = ExistingValue - Reader.Sum();
	}
	else if (Reader.TakeBoth(u'*', u'='))
	{
		Result = ExistingValue * Reader.Sum();
	}
	else if (Reader.TakeBoth(u'/', u'='))
	{
		Result = Reader.Divide(ExistingValue, Reader.Sum());
	}
	else
	{
		Result = Reader.Sum();
	}
	Reader.ExpectEnd();
	// The finite check catches overflow, as in 10^400, and powers without a real result, as in
	// (-8)^0.5.
	if (Reader.Error || !std::isfinite(Result))
	{
		return MakeError(FExpressionError{ FText::FromString(Reader.Error ? Reader.Error : TEXT("The result is no number")) });
	}
	return MakeValue(Result);
}
