/*
 * Eases from 10 to 20 with each listed function and checks both ends and the share of the way
 * covered at a quarter of the time.
 */
#include "Containers/UnrealString.h"
#include "Kismet/KismetMathLibrary.h"

#include <gtest/gtest.h>

TEST(Easing, LeadsFromStartToEnd)
{
	struct
	{
		EEasingFunc::Type Function;
		double AtQuarter;
	} const Cases[] = {
		{ EEasingFunc::Linear, 0.25 },
		{ EEasingFunc::Step, 1. / 3 },
		{ EEasingFunc::SinusoidalIn, 0.0761205 },
		{ EEasingFunc::SinusoidalOut, 0.3826834 },
		{ EEasingFunc::SinusoidalInOut, 0.1464466 },
		{ EEasingFunc::EaseIn, 0.015625 },
		{ EEasingFunc::EaseOut, 0.578125 },
		{ EEasingFunc::EaseInOut, 0.0625 },
		{ EEasingFunc::ExpoIn, 0.0055243 },
		{ EEasingFunc::ExpoOut, 0.8232233 },
		{ EEasingFunc::ExpoInOut, 0.015625 },
		{ EEasingFunc::CircularIn, 0.0317542 },
		{ EEasingFunc::CircularOut, 0.6614378 },
		{ EEasingFunc::CircularInOut, 0.0669873 },
	};
	for (const auto& Case : Cases)
	{
		// The last arguments are the exponent 3 and the 4 steps. EaseIn gives 0.25^3 = 0.015625,
		// and Step gives floor(0.25 * 4) / (4 - 1) = 1/3.
		const auto Ease = [&Case](double Alpha) { return UKismetMathLibrary::Ease(10, 20, Alpha, Case.Function, 3, 4); };
		EXPECT_NEAR(Ease(0), 10, 1e-5) << Case.Function;
		EXPECT_NEAR(Ease(0.25), 10 + 10 * Case.AtQuarter, 1e-5) << Case.Function;
		EXPECT_NEAR(Ease(1), 20, 1e-5) << Case.Function;
	}
}
