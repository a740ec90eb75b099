#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KREquipmentMontage.generated.h"

class UAkAudioEvent;
class UAnimMontage;
class UCameraAnimationSequence;

/** The animations and the sound of one action of a piece of equipment. Each of them may be null. */
USTRUCT( BlueprintType )
struct FKREquipmentMontage
{
	GENERATED_BODY()

	/** These two are played on the character's main mesh: the first in first person, and the second otherwise. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAnimMontage> Montage_1P;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAnimMontage> Montage_3P;

	/** Played on those of the equipment's own meshes that have the montage's skeleton. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAnimMontage> Montage_Equipment;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	/** Whether AudioEvent3P replaces AudioEvent outside first person. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	bool bSeparate3PAudioEvent = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAkAudioEvent> AudioEvent3P;

	/** Played on the local player's camera in first person. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UCameraAnimationSequence> CameraAnim;
};

/** A montage as one of several variants. */
USTRUCT( BlueprintType )
struct FKRWeightedEquipmentMontage : public FKREquipmentMontage
{
	GENERATED_BODY()

	/** The chance of being picked, relative to the other candidates. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	float Weight = 1.f;

	/** Whether the montage is only allowed while the equipment allows FilterMontageTag, or with InvertFilter while it does not. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	bool Filter = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	FName FilterMontageTag;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	bool InvertFilter = false;

	/** While an exclusive montage is allowed, only exclusive montages are candidates. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	bool Exclusive = false;
};

/** The variants of an action, of which one is picked at random. */
USTRUCT( BlueprintType )
struct FKRWeightedEquipmentMontageArray
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TArray<FKRWeightedEquipmentMontage> Montages;
};

/** The sound of putting a piece of equipment away. */
USTRUCT( BlueprintType )
struct FEquipmentUnEquipMontage
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	/** Whether AudioEvent3P replaces AudioEvent outside first person. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	bool bSeparate3PAudioEvent = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Montage" )
	TObjectPtr<UAkAudioEvent> AudioEvent3P;
};
