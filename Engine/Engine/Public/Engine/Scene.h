/*
 * Holds a set of picture adjustments as plain data: a block of bOverride_ flags, then a block with
 * one value for each flag, in the same order and under the same name without the prefix. Storing a
 * value does not touch its flag, so code that fills the struct has to write both. A newly
 * constructed struct has every flag off and therefore asks for no change, although its values
 * already hold defaults. There are no methods, so checking a flag before using its value is left
 * to the reader of the struct.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "Scene.generated.h"

/** Changes to the finished picture. A value counts only where its flag is set. This is a shell: the values are only stored. */
USTRUCT(BlueprintType)
struct FPostProcessSettings
{
	/* Reflection finds the members below by name. Unreal also saves tagged properties under their
	   names, so renaming a flag or value without a redirect loses what existing assets have stored
	   for it. */
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_WhiteTemp = false;
	/* For example, a tint of 0.2 takes two writes: WhiteTint = 0.2 and this flag = true. With the
	   first alone, the stored 0.2 is ignored. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_WhiteTint = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorSaturation = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorContrast = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGamma = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGain = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorOffset = false;
	/* The five overall controls repeat for shadows, midtones and highlights, which makes 4 x 5 =
	   20 independent flags. Setting this one leaves bOverride_ColorSaturation and the other ranges
	   as they were. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorSaturationShadows = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorContrastShadows = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGammaShadows = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGainShadows = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorOffsetShadows = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorSaturationMidtones = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorContrastMidtones = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGammaMidtones = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGainMidtones = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorOffsetMidtones = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorSaturationHighlights = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorContrastHighlights = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGammaHighlights = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorGainHighlights = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorOffsetHighlights = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorCorrectionHighlightsMin = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ColorCorrectionShadowsMax = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_BlueCorrection = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_ExpandGamut = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_SceneColorTint = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_FilmSlope = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_FilmToe = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_FilmShoulder = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_FilmBlackClip = false;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_FilmWhiteClip = false;

	/* The defaults from here on matter even though the flags start as false: if only a flag is
	   set, the default becomes the override. Unreal normally omits values equal to their default
	   when saving, so changing a default can also change existing content. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float WhiteTemp = 6500.f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float WhiteTint = 0.f;
	/* For saturation, contrast, gamma and gain, 1 is neutral, so all four components start at 1
	   and setting the flag alone alters nothing. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorSaturation = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorContrast = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGamma = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGain = FVector4(1.0, 1.0, 1.0, 1.0);
	/* An offset is added, not multiplied, so its neutral value is 0. Copying the 1.0 of the
	   neighbouring members would shift the picture as soon as the flag is set. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorOffset = FVector4(0.0, 0.0, 0.0, 0.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorSaturationShadows = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorContrastShadows = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGammaShadows = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGainShadows = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorOffsetShadows = FVector4(0.0, 0.0, 0.0, 0.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorSaturationMidtones = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorContrastMidtones = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGammaMidtones = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGainMidtones = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorOffsetMidtones = FVector4(0.0, 0.0, 0.0, 0.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorSaturationHighlights = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorContrastHighlights = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGammaHighlights = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorGainHighlights = FVector4(1.0, 1.0, 1.0, 1.0);
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FVector4 ColorOffsetHighlights = FVector4(0.0, 0.0, 0.0, 0.0);
	/* This limit and the next have separate flags, so one can be overridden without the other. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float ColorCorrectionHighlightsMin = 0.5f;
	/* With the defaults, 0.09 lies below 0.5 and leaves a span between the limits; 0.3, for
	   instance, is above this one and below the other. Nothing here clamps the values or keeps
	   them in that order. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float ColorCorrectionShadowsMax = 0.09f;
	/* Unlike the grading defaults, this one is not zero or one: setting only the flag already
	   requests 0.6. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float BlueCorrection = 0.6f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float ExpandGamut = 1.f;
	/* White is 1 in every channel, so multiplying by it leaves colours unchanged. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FLinearColor SceneColorTint = FLinearColor::White;
	/* The five film values have a flag each. Overriding only some of them mixes these numbers with
	   film values from another source, so set all five flags when a complete set is wanted. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float FilmSlope = 0.88f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float FilmToe = 0.55f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float FilmShoulder = 0.26f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float FilmBlackClip = 0.f;
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	float FilmWhiteClip = 0.04f;
};
