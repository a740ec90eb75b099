#pragma once

#include "Hologram/KRRailroadTrackHologram.h"
#include "RemoteBuilders.h"
#include "Tracks.h"

inline constexpr const TCHAR* TrackRecipe = TEXT("Railroad/Recipe_Track");

/** A server on which the railroad is unlocked, and a client who builds it. The server never aims her holograms itself. */
class FRailBuilders : public FRemoteBuilders
{
public:
	FRailBuilders()
	{
		Unlock({ TrackRecipe, TEXT("Railroad/Recipe_GuardLamp"), TEXT("Railroad/Recipe_RouteLamp"), TEXT("Railroad/Recipe_Drover"),
			TEXT("Railroad/Recipe_Hopper"), TEXT("Railroad/Recipe_PointsLever") });
		Ada = AddBuilder(TEXT("?Name=Ada"));
		Ada.OnServer->GetBuilderInventory()->AddStack(FInventoryStack(20, LoadContentClass(TEXT("Items/Desc_TorchReed"))), true);
		Replicate();
	}

	/** Has the server read the placement in hand, which must be valid, and build it. */
	template<class T> T* Build()
	{
		Ada.Restock();
		T* const Built = Ada.Build<T>();
		Replicate();
		return Built;
	}

	/** Places a track between two points that the builder aims at from above. At a joint, it continues the track behind it. */
	static AKRHologram* AimTrack(const FRemoteBuilder& Builder, const FVector& From, const FVector& To)
	{
		Builder.Gun->Hold(TrackRecipe);
		Builder.Gun->AimAt(From + (To - From).GetSafeNormal() * 20.0);
		EXPECT_FALSE(Builder.Click());
		// A track with two free ends takes the length of its tangents from the last frame.
		Builder.Gun->AimAt(To);
		Builder.Gun->AimAt(To);
		return Builder.GetHologram();
	}

	AKRBuildableRailroadTrack* BuildTrack(const FVector& From, const FVector& To)
	{
		AimTrack(Ada, From, To);
		EXPECT_TRUE(Ada.Click()) << TCHAR_TO_UTF8(*ReasonsOf(Ada.GetHologram()));
		return Build<AKRBuildableRailroadTrack>();
	}
};
