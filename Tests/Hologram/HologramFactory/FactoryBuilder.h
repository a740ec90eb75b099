#pragma once

#include "FindActor.h"
#include "NetworkAudit.h"
#include "RemoteBuilders.h"

/** A server with one builder on a client. Buildings are put on the server, and the client's hologram is aimed at their copies. */
class FFactoryBuilder : public FRemoteBuilders
{
public:
	FFactoryBuilder() { Ada = AddBuilder(TEXT("?Name=Ada")); }

	/** Lets the client catch up, and gives it a fresh hologram. */
	template<class T = AKRHologram> T* Hold(const TCHAR* Recipe)
	{
		Replicate();
		return CastChecked<T>(Ada.Gun->Hold(Recipe));
	}

	AKRHologram* Held() const { return Ada.Gun->GetHologram(); }
	bool Press() const { return Held()->DoMultiStepPlacement(false); }
	bool Release() const { return Held()->DoMultiStepPlacement(true); }

	/** Returns the client's copy of a building of the server. */
	template<class T> T* OnClient(T* Building) const { return FindBuildingAt<T>(Ada.GetWorld(), Building->GetActorLocation()); }

	/** Runs a frame of the client's hologram for an aim that hits a building of the server at a point, whatever its shape. */
	void AimAtPointOf(AKRBuildable* Building, const FVector& Point, const FVector& Normal = FVector::UpVector)
	{
		FHitResult Hit(Point + Normal * 1000.0, Point - Normal * 100.0);
		Hit.bBlockingHit = true;
		Hit.Location = Hit.ImpactPoint = Point;
		Hit.Normal = Hit.ImpactNormal = Normal;
		Hit.HitObjectHandle = OnClient(Building);
		ASSERT_NE(Hit.GetActor(), nullptr);
		RunHologramFrame(*Held(), Hit, Ada.Gun->GetBuilderInventory());
	}

	/** Lets the server read a message, and returns its reasons against building; "malformed" if it cannot read it. */
	FString Judge(FConstructHologramMessage Message, AActor* UpgradeTarget = nullptr)
	{
		Message.UpgradeActor = UpgradeTarget;
		return Ada.OnServer->Receive(Message) ? ReasonsOf(Ada.OnServer->GetHologram()) : FString(TEXT("malformed"));
	}
	FString Judge(AActor* UpgradeTarget = nullptr) { return Ada.Send(UpgradeTarget); }

	/** Requests what the client holds, which the server must accept, and fills BuiltByChildren. */
	template<class T = AKRBuildable> T* Build(AActor* UpgradeTarget = nullptr)
	{
		const TArray<AKRBuildable*> Before = FindStanding<AKRBuildable>(Server);
		T* const Built = Ada.Build<T>(UpgradeTarget);
		BuiltByChildren.Reset();
		BuiltByChildren.Append(
			FindStanding<AKRBuildable>(Server).FilterByPredicate([&](AKRBuildable* Each) { return Each != Built && !Before.Contains(Each); }));
		return Built;
	}

	/** The other buildings that the last request has made. */
	TArray<AActor*> BuiltByChildren;
};

/** Returns the world's buildings of one content class that have not been dismantled. */
inline TArray<AKRBuildable*> FindStanding(UWorld* World, const TCHAR* Package)
{
	return FindStanding<AKRBuildable>(World).FilterByPredicate(
		[Class = LoadContentClass(Package)](const AKRBuildable* Each) { return Each->GetClass() == Class; });
}
