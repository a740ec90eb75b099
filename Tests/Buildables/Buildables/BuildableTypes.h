#pragma once

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Hologram/KRHologram.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "UI/KRHUD.h"
#include "BuildableTypes.generated.h"

/** A building without components, whose settings a test can change. */
UCLASS()
class AOpenBuildable : public AKRBuildable
{
	GENERATED_BODY()

public:
	using AKRBuildable::mAffectsOcclusion;
	using AKRBuildable::mCanContainLightweightInstances;
	using AKRBuildable::mInstanceDataCDO;
	using AKRBuildable::mRemoveBuildableFromSubsystemOnDismantle;
	using AKRBuildable::mToggleDormancyOnInteraction;
};

UCLASS()
class ATestDesigner : public AKRBuildableBlueprintDesigner
{
	GENERATED_BODY()
};

UCLASS()
class ATestHologram : public AKRHologram
{
	GENERATED_BODY()
};

/** Remembers for which objects a screen was opened. */
UCLASS(Blueprintable)
class ARecordingHUD : public AKRHUD
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Open(ARecordingHUD* HUD, TSubclassOf<UKRInteractWidget> WidgetClass, UObject* InteractObject) { HUD->Opened.Add(InteractObject); }

	TArray<UObject*> Opened;
};

/** A native family of attachment point types. */
UCLASS()
class URailAttachmentType : public UKRAttachmentPointType
{
	GENERATED_BODY()
};

/** The content bodies of a building that hands out any item that is asked for. */
UCLASS()
class UFountainEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static bool Grab(
		AKRBuildable* Building, UKRFactoryConnectionComponent* Connection, FInventoryItem& OutItem, float& OutOffsetBeyond, TSubclassOf<UKRItemDescriptor> Type)
	{
		OutItem = FInventoryItem(Type);
		return true;
	}
};
