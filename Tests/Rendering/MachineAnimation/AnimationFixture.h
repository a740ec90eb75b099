#pragma once

#include "AkAudioDevice.h"
#include "AnimationTypes.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildings.h"
#include "Engine/StaticMesh.h"
#include "Inventory/KRInventoryComponent.h"
#include "LocalPlayer.h"
#include "Materials/Material.h"
#include "Ports.h"
#include "UObject/Package.h"

/** Watches machines that move, in frames whose length adds up without rounding errors. */
class FAnimationFixture : public FBuildingFixture
{
public:
	using EState = EVTXAnimProductionStatus;
	static constexpr float Step = 1.f / 32.f;
	static constexpr int32 TimeSlot = 20, SpeedSlot = 21;

	FAnimationFixture() { FAkAudioDevice::SetDevice(&Device); }
	virtual ~FAnimationFixture() override { FAkAudioDevice::SetDevice(nullptr); }

	void Play(double Seconds) { Advance(Seconds, Step); }

	/** Opens a world for one player, who floats where he is. */
	FTestWorld& OpenForPlayer()
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		AddFloatingPlayer(*this, World);
		Advance(1.0);
		return World;
	}

	/** Returns where a mesh must be so that its effects measure this distance to the player's view. */
	static FVector PlaceAt(const FTestWorld& World, double Distance)
	{
		FVector View;
		FRotator Rotation;
		World.GetPlayer()->GetPlayerViewPoint(View, Rotation);
		return View + FVector(500.0 - Distance, 500.0, 500.0);
	}

	/** Returns an animation whose material has the name. */
	static FVTXAnimationStateEntry MakeEntry(const TCHAR* Name, float Length, const TArray<TObjectPtr<UKRNotifyBase>>& Notifies = {})
	{
		FVTXAnimationStateEntry Entry;
		Entry.AnimationLength = Length;
		Entry.AnimationMaterialInstance = NewObject<UMaterial>(
			GetTransientPackage(), MakeUniqueObjectName(GetTransientPackage(), UMaterial::StaticClass(), Name));
		Entry.mNotifiesCDO = Notifies;
		return Entry;
	}

	/** Spawns a mesh that is animated for IS_PRODUCING and for the states with these letters: up, down, idle. */
	static UTestAnimatedMesh* SpawnMesh(
		UWorld* World, const FVector& Location, const FString& States = FString(), const TFunction<void(UTestAnimatedMesh&)>& BeforeRegister = nullptr)
	{
		AActor* const Owner = World->SpawnActor<AActor>();
		UTestAnimatedMesh* const Mesh = NewObject<UTestAnimatedMesh>(Owner);
		Mesh->SetStaticMesh(LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Buildables/SM_Depot.SM_Depot")));
		Mesh->TimePrimitiveDataBindID = TimeSlot;
		Mesh->TimeSpeedPrimitiveDataBindID = SpeedSlot;
		Mesh->mAnimationStateData.Add(EState::IS_PRODUCING, { { MakeEntry(TEXT("Make"), 4.f) } });
		if (States.Contains(TEXT("u")))
		{
			Mesh->mAnimationStateData.Add(EState::IS_WINDINGUP, { { MakeEntry(TEXT("Up"), 2.f) } });
		}
		if (States.Contains(TEXT("d")))
		{
			Mesh->mAnimationStateData.Add(EState::IS_WINDINGDOWN, { { MakeEntry(TEXT("Down"), 3.f) } });
		}
		if (States.Contains(TEXT("i")))
		{
			Mesh->mAnimationStateData.Add(EState::IS_IDLE, { { MakeEntry(TEXT("Rest"), 0.f) } });
		}
		if (BeforeRegister)
		{
			BeforeRegister(*Mesh);
		}
		Mesh->SetRelativeLocation(Location);
		Owner->SetRootComponent(Mesh);
		Mesh->RegisterComponent();
		return Mesh;
	}

	/** Makes the renderer have seen a mesh so many seconds ago. */
	static void SetSeen(UPrimitiveComponent* Mesh, double SecondsAgo)
	{
		Mesh->SetLastRenderTime(static_cast<float>(Mesh->GetWorld()->GetTimeSeconds() - SecondsAgo));
	}

	static float GetNow(const UActorComponent* Component) { return static_cast<float>(Component->GetWorld()->GetTimeSeconds()); }

	/** Spawns a sample machine of this folder that has power and ore, so that it starts with the next factory tick. */
	static AKRBuildableManufacturer* SpawnHammer(UWorld* World, const TCHAR* Name, const FVector& Location)
	{
		auto* const Machine = SpawnBuilding<AKRBuildableManufacturer>(World, *(FString(TEXT("MachineAnimation/")) + Name), Location);
		Machine->SetRecipe(LoadContentClass(TEXT("MachineAnimation/Recipe_BeatenTinPlate")));
		GivePower(Machine);
		Machine->GetInputInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Items/Desc_TinOre"))), true);
		return Machine;
	}

	FAkAudioDevice Device;
};
