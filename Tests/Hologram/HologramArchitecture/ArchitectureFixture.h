#pragma once

#include "Hologram/KRBuildableHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "HologramFixture.h"
#include "Lightweights.h"
#include "UObject/Package.h"

/** A place high above the ground, where pieces can hang below each other. */
inline const FVector Aloft = Site + FVector(0, 0, 6000);

/** Loads the building or the recipe of a sample piece. */
inline UClass* LoadPiece(const TCHAR* Prefix, const FString& Name)
{
	const bool bIsArchitecture = Name != TEXT("Ladder") && Name != TEXT("Pillar") && Name != TEXT("Beam");
	return LoadContentClass(FString(bIsArchitecture ? TEXT("Architecture/") : TEXT("Buildables/")) + Prefix + Name);
}

/** A builder of architecture pieces. His gun is the server's, unless a subclass gives him a client's. */
class FArchitectureFixture : public FHologramFixture
{
public:
	/** Builds a piece, and returns its actor or the temporary of its lightweight. */
	AKRBuildable* Erect(const FString& Name, const FVector& Location, double Yaw = 0)
	{
		UClass* const Class = LoadPiece(TEXT("Build_"), Name);
		const int32 Index = FindLightweights(Server, Class).Num();
		AKRBuildable* const Building = SpawnBuildable(
			Server, Class, FTransform(FRotator(0, Yaw, 0), Location), [&](AKRBuildable& New) { New.SetBuiltWithRecipe(LoadPiece(TEXT("Recipe_"), Name)); });
		return FindLightweights(Server, Class).Num() > Index ? TemporaryOf(Server, Class, Index) : Building;
	}

	static AKRBuildable* TemporaryOf(UWorld* World, UClass* Class, int32 Index)
	{
		FLightweightBuildableInstanceRef Lightweight;
		Lightweight.Initialize(&LightweightsOf(World), Class, Index);
		return Lightweight.SpawnTemporaryBuildable();
	}

	template<class T = AKRBuildableHologram> T* Hold(const FString& Name, const TCHAR* Mode = TEXT("Default"))
	{
		T* const Hologram = CastChecked<T>(Hand->Hold(*LoadPiece(TEXT("Recipe_"), Name)->GetOutermost()->GetName()));
		SetMode(Mode);
		return Hologram;
	}

	void SetMode(const TCHAR* Mode) { Hand->SetCurrentBuildGunMode(LoadContentClass(FString(TEXT("Hologram/BuildMode_")) + Mode)); }

	void Aim(const FHitResult& Hit) { RunHologramFrame(*Hand->GetHologram(), Hit, Hand->GetBuilderInventory()); }

	/** Aims along a line that hits nothing. */
	void AimThrough(const FVector& Point, const FVector& Eye) { Aim(FHitResult(Eye, Eye + (Point - Eye) * 1.5)); }

	bool Click() { return Hand->GetHologram()->DoMultiStepPlacement(false); }

	ATestBuildGun* Hand = nullptr;
};
