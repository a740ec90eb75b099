/*
 * Carries height fog parameters as plain data, pairing each value by name with a bOverride_ bit.
 * Nothing here links the two, so code that writes a value must also set its bit for that value to
 * count in blending.
 */
#pragma once

#include "CoreMinimal.h"
#include "KRExponentialFogSettings.generated.h"

/** A set of height fog values. Each has a flag that says whether it is set; only values that are set take part in blending. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FExponentialFogSettings
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FogHeight = 5000.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FogDensity = 0.02f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	FLinearColor FogInscatteringLuminance = FLinearColor::Black;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FullyDirectionalInscatteringColorDistance = 100000.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float NonDirectionalInscatteringColorDistance = 1000.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float DirectionalInscatteringExponent = 4.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float DirectionalInscatteringStartDistance = 10000.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	FLinearColor DirectionalInscatteringLuminance = FLinearColor::Black;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FogHeightFalloff = 0.2f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FogMaxOpacity = 1.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float StartDistance = 0.f;
	/* In Unreal's height fog, 0 means no cutoff rather than a cutoff at the camera. Blending from
	   0 to a real distance therefore passes through very short cutoffs. */
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float FogCutoffDistance = 0.f;
	/* At 0 the second fog layer adds nothing, so its falloff and offset show no effect until this
	   is raised. */
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float SecondFogDensity = 0.f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float SecondFogHeightFalloff = 0.2f;
	UPROPERTY( EditAnywhere, Category = "Fog" )
	float SecondFogHeightOffset = 0.f;

	/* The flags are not UPROPERTYs, so the editor does not show them and property serialization
	   skips them. Editing or loading a value leaves its flag as it was, which is false in a new
	   struct. */
	uint16 bOverride_FogHeight : 1 = false;
	uint16 bOverride_FogDensity : 1 = false;
	uint16 bOverride_FogInscatteringLuminance : 1 = false;
	uint16 bOverride_FullyDirectionalInscatteringColorDistance : 1 = false;
	uint16 bOverride_NonDirectionalInscatteringColorDistance : 1 = false;
	uint16 bOverride_DirectionalInscatteringExponent : 1 = false;
	uint16 bOverride_DirectionalInscatteringStartDistance : 1 = false;
	uint16 bOverride_DirectionalInscatteringLuminance : 1 = false;
	uint16 bOverride_FogHeightFalloff : 1 = false;
	uint16 bOverride_FogMaxOpacity : 1 = false;
	uint16 bOverride_StartDistance : 1 = false;
	uint16 bOverride_FogCutoffDistance : 1 = false;
	uint16 bOverride_SecondFogDensity : 1 = false;
	uint16 bOverride_SecondFogHeightFalloff : 1 = false;
	/* This is the fifteenth bit, so the shared uint16 has room for one more flag. */
	uint16 bOverride_SecondFogHeightOffset : 1 = false;
};
