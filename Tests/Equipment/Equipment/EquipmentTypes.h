#pragma once

#include "Character/KRInteractActor.h"
#include "Components/BoxComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KRChainsawableInterface.h"
#include "EquipmentTypes.generated.h"

/** A useable cube of one metre that writes down what is done to it. */
UCLASS()
class ATestUseable : public AKRInteractActor
{
	GENERATED_BODY()

public:
	ATestUseable()
	{
		Box = CreateDefaultSubobject<UBoxComponent>(TEXT("Box"));
		Box->SetBoxExtent(FVector(50));
		Box->SetCollisionProfileName(TEXT("BlockAll"));
		RootComponent = Box;
	}

	virtual bool IsUseable_Implementation() const override { return bIsUseable; }
	virtual void StartIsLookedAt_Implementation(AKRCharacterPlayer* By, const FUseState& State) override { Calls += TEXT("look "); }
	virtual void StopIsLookedAt_Implementation(AKRCharacterPlayer* By, const FUseState& State) override { Calls += TEXT("away "); }
	virtual void OnUse_Implementation(AKRCharacterPlayer* By, const FUseState& State) override { Calls += TEXT("use "); }
	virtual void OnUseStop_Implementation(AKRCharacterPlayer* By, const FUseState& State) override { Calls += TEXT("stop "); }
	virtual FText GetLookAtDecription_Implementation(AKRCharacterPlayer* By, const FUseState& State) const override { return Description; }

	UPROPERTY()
	TObjectPtr<UBoxComponent> Box;

	bool bIsUseable = true;
	FText Description;
	FString Calls;
};

/** A cube that a chainsaw can cut, and that cannot be used by hand. */
UCLASS()
class ATestStump : public ATestUseable, public IKRChainsawableInterface
{
	GENERATED_BODY()

public:
	ATestStump() { bIsUseable = false; }
	virtual bool IsChainsawable_Implementation() const override { return true; }
};

UCLASS()
class ATestChainsaw : public AKRChainsaw
{
	GENERATED_BODY()

public:
	ATestChainsaw() { mEquipmentSlot = EEquipmentSlot::ES_ARMS; }
};

/** A hand tool that writes down the trinket that it is asked to wear. */
UCLASS()
class ATestTrinketHolder : public AKREquipment
{
	GENERATED_BODY()

public:
	ATestTrinketHolder() { mEquipmentSlot = EEquipmentSlot::ES_ARMS; }

	virtual void SetupTrinketMeshes_Implementation(
		bool bIsLocalInstigator, USkeletalMesh* ChainMesh, FName ChainSocket, UStaticMesh* TrinketMesh, FName TrinketSocket) override
	{
		Trinket = FString::Printf(TEXT("%s at %s, %s at %s, %s"), *GetNameSafe(ChainMesh), *ChainSocket.ToString(), *GetNameSafe(TrinketMesh),
			*TrinketSocket.ToString(), bIsLocalInstigator ? TEXT("local") : TEXT("remote"));
	}

	FString Trinket;
};

/** Counts the broadcasts about the best usable actor. */
UCLASS()
class UTestUseListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnUpdated(bool bIsValid, AActor* Actor) { ++NumUpdates; }

	int32 NumUpdates = 0;
};
