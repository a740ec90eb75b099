#pragma once

#include "EngineUtils.h"
#include "FindActor.h"
#include "HologramFixture.h"
#include "NetworkAudit.h"
#include "Progression/KRRecipeManager.h"

/** A server with a builder on a client. Buildings are put on the server, and the client's hologram is aimed at their copies. */
class FRemoteBuilderFixture : public FHologramFixture
{
public:
	FRemoteBuilderFixture()
	{
		Equip(Server->GetFirstPlayerController());
		AdvanceUntil([&] { return (ClientGun = FindActor<ATestBuildGun>(Client)) && ClientGun->GetInstigator() && ClientGun->GetOwner(); }, 5);
	}

	/** Lets the client catch up, and gives it a fresh hologram. */
	template<class T = AKRHologram> T* Hold(const TCHAR* Recipe)
	{
		Advance(1.0);
		return CastChecked<T>(ClientGun->Hold(Recipe));
	}

	AKRHologram* Held() const { return ClientGun->GetHologram(); }
	bool Press() const { return Held()->DoMultiStepPlacement(false); }
	bool Release() const { return Held()->DoMultiStepPlacement(true); }

	/** Returns the client's copy of a building of the server. */
	template<class T> T* OnClient(T* Building) const { return FindBuildingAt<T>(Client, Building->GetActorLocation()); }

	/** Runs a frame of the client's hologram for an aim that hits a building of the server at a point, whatever its shape. */
	void AimAtPointOf(AKRBuildable* Building, const FVector& Point, const FVector& Normal = FVector::UpVector)
	{
		FHitResult Hit(Point + Normal * 1000.0, Point - Normal * 100.0);
		Hit.bBlockingHit = true;
		Hit.Location = Hit.ImpactPoint = Point;
		Hit.Normal = Hit.ImpactNormal = Normal;
		Hit.HitObjectHandle = OnClient(Building);
		ASSERT_NE(Hit.GetActor(), nullptr);
		RunHologramFrame(*Held(), Hit, ClientGun->GetBuilderInventory());
	}

	/** Lets the server read a message, and returns its reasons against building; "Malformed" if it cannot read it. */
	FString Judge(FConstructHologramMessage Message, AActor* UpgradeTarget = nullptr)
	{
		Message.UpgradeActor = UpgradeTarget;
		return Gun->Receive(Message) ? ReasonsOf(Gun->GetHologram()) : FString(TEXT("Malformed"));
	}
	FString Judge(AActor* UpgradeTarget = nullptr) { return Judge(ClientGun->MakeMessage(), UpgradeTarget); }

	/** Builds what the client holds, which the server must accept, and dismantles the upgrade target. */
	template<class T = AKRBuildable> T* Build(AActor* UpgradeTarget = nullptr)
	{
		const FString Reasons = Judge(UpgradeTarget);
		checkf(Gun->GetHologram()->CanConstruct(), TEXT("The server refuses: %s"), *Reasons);
		BuiltByChildren.Reset();
		T* const Built = CastChecked<T>(Gun->GetHologram()->Construct(BuiltByChildren, FNetConstructionID()));
		if (UpgradeTarget)
		{
			IKRDismantleInterface::Execute_Dismantle(UpgradeTarget);
		}
		return Built;
	}

	void Unlock(const TCHAR* Recipe) { AKRRecipeManager::Get(Server)->AddAvailableRecipe(LoadContentClass(Recipe)); }

	FTestWorld& Client = OpenClient(Server);
	ATestBuildGun* ClientGun = nullptr;
	TArray<AActor*> BuiltByChildren;
};

/** Returns the world's buildings of exactly one content class that are not being dismantled. */
inline TArray<AKRBuildable*> FindStanding(UWorld* World, const TCHAR* Package)
{
	TArray<AKRBuildable*> Buildings;
	for (TActorIterator<AKRBuildable> It(World); It; ++It)
	{
		if (It->GetClass() == LoadContentClass(Package) && !It->GetIsDismantled())
		{
			Buildings.Add(*It);
		}
	}
	return Buildings;
}
