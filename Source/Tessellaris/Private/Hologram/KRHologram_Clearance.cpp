/*
 * Decides whether the hologram's clearance boxes overlap those of nearby actors, and turns the
 * answer into construct disqualifiers and outlines. mClearanceData has to be filled before
 * PostInitializeClearanceData runs, because the detector and the snap mesh are sized from it.
 * CheckClearance collects the hologram's boxes, finds the actors around them, drops results for
 * actors that are no longer found, and then compares box pairs, first by bounding spheres and then
 * by face normals. The last result for an actor stays in mCachedClearanceOverlapResults, so its
 * outline is touched only on a change, while disqualifiers are added again in each check.
 */
#include "Hologram/KRHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRClearanceInterface.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/HologramHelpers.h"
#include "KRConstants.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRResourceDeposit.h"
#include "WheeledVehicles/KRVehicle.h"
#include "World/KRDestructibleActor.h"

namespace
{
	/** The detector reaches at least this far from the hologram, and four times as far as its clearance. */
	constexpr double MinDetectorExtent = 2000.0;
	constexpr double DetectorScale = 4.0;

	/** How far around the hologram's boxes the clearance check looks for actors. */
	constexpr double ClearanceQueryMargin = 1000.0;

	/** Boxes that sink into each other by no more than this do not overlap. */
	constexpr float ClearanceTolerance = 1.f;

	/** A clearance box, placed in the world. */
	struct FPlacedClearanceBox
	{
		FPlacedClearanceBox( const FKRClearanceData& data, const FTransform& actorTransform )
		{
			// The left transform applies first: the box is placed relative to its actor, and then
			// the actor is placed in the world.
			const FTransform Transform = data.RelativeTransform * actorTransform;
			const FBox& Box = data.ClearanceBox;
			for( int32 Index = 0; Index < 8; ++Index )
			{
				// Each bit of Index picks the minimum or maximum on one axis: bit 0 for X, bit 1
				// for Y, bit 2 for Z. Index 5 is binary 101, which gives Max.X, Min.Y, Max.Z.
				Corners[ Index ] = Transform.TransformPosition(
					FVector( Index & 1 ? Box.Max.X : Box.Min.X, Index & 2 ? Box.Max.Y : Box.Min.Y, Index & 4 ? Box.Max.Z : Box.Min.Z ) );
			}
			Rotation = Transform.GetRotation();
		}

		// Gives the range that the box covers along an axis, as the smallest and largest dot
		// product of its eight corners with that axis. Ranges of two boxes can be compared only if
		// both were projected on the same axis.
		void Project( const FVector& axis, float& out_min, float& out_max ) const
		{
			out_min = MAX_flt;
			out_max = -MAX_flt;
			for( const FVector& Corner : Corners )
			{
				const float Projection = static_cast<float>( Corner | axis );
				out_min = FMath::Min( out_min, Projection );
				out_max = FMath::Max( out_max, Projection );
			}
		}

		/** Returns whether the normal of one of this box's faces separates it from the other. The directions across two edges are not tried. */
		bool HasFaceSeparatingFrom( const FPlacedClearanceBox& other ) const
		{
			for( const FVector& Axis : { Rotation.GetAxisX(), Rotation.GetAxisY(), Rotation.GetAxisZ() } )
			{
				float Min, Max, OtherMin, OtherMax;
				Project( Axis, Min, Max );
				other.Project( Axis, OtherMin, OtherMax );
				// The ranges count as apart while they share no more than the tolerance. With this
				// box at 0 to 100 and the other at 99.5 to 200, 99 <= 99.5 holds and they are
				// separate; if the other starts at 98, 99 <= 98 fails and this axis does not
				// separate them.
				if( Max - ClearanceTolerance <= OtherMin || OtherMax <= Min + ClearanceTolerance )
				{
					return true;
				}
			}
			return false;
		}

		FVector Corners[ 8 ];
		FQuat Rotation;
	};

	/** Returns a sphere around a clearance box, placed in the world. */
	FSphere GetSphereAround( const FKRClearanceData& data, const FTransform& actorTransform )
	{
		// The transform order must match the one in FPlacedClearanceBox, or the sphere would not
		// enclose the box that is tested later.
		const FTransform Transform = data.RelativeTransform * actorTransform;
		return FSphere( Transform.TransformPosition( data.ClearanceBox.GetCenter() ), ( data.ClearanceBox.GetExtent() * Transform.GetScale3D() ).Size() );
	}

	/** Returns whether the boxes in two spheres are so far apart that a face of the first one separates them in any case. */
	bool AreFarApart( const FSphere& sphere, const FSphere& other )
	{
		// If no face of the first box separates the two, the distance between centres on each of
		// its axes is at most its half size there plus other.W. Over three axes this adds up to at
		// most sphere.W + sqrt(3) * other.W. A pair beyond that can be skipped without changing
		// the result of the face test. With both radii at 100 the limit is about 273, not 200,
		// because the face test can still report an overlap between 200 and 273.
		const double Reach = sphere.W + UE_SQRT_3 * other.W;
		return FVector::DistSquared( sphere.Center, other.Center ) > Reach * Reach;
	}
}

// --- Set-up ---

void AKRHologram::InitializeClearanceData() { mClearanceData = FHologramHelpers::GetClearanceDataOf( mBuildClass.GetDefaultObject() ); }

// Reads mClearanceData for both the detector and the optional snap mesh, so it must run after
// InitializeClearanceData. Without a valid combined box no snap mesh is made, but the detector
// still is.
void AKRHologram::PostInitializeClearanceData()
{
	SetupClearanceDetector();

	const FBox Box = FHologramHelpers::CreateBoxFromCombinedClearanceData( mClearanceData, true );
	if( mCreateClearanceSnapMeshVisualization && Box.IsValid )
	{
		mClearanceSnapMeshVisualization = FHologramHelpers::CreateBoxMeshComponent( RootComponent, FTransform( Box.GetCenter() ), Box.GetExtent() );
	}
}

// Creates the detector on the first call and only resizes it on later ones, so it can be called
// again after the clearance data has changed.
void AKRHologram::SetupClearanceDetector()
{
	if( !mClearanceDetector )
	{
		mClearanceDetector = NewObject<UBoxComponent>( this, TEXT( "ClearanceDetector" ), RF_Transient );
		// SetupAttachment is meant for components that are not registered yet, so registration
		// comes last, once mobility and collision profile are set as well.
		mClearanceDetector->SetupAttachment( RootComponent );
		mClearanceDetector->SetMobility( EComponentMobility::Movable );
		mClearanceDetector->SetCollisionProfileName( KRCollisionProfile::ClearanceDetector );
		mClearanceDetector->RegisterComponent();
	}

	const FBox Clearance = FHologramHelpers::CreateBoxFromCombinedClearanceData( mClearanceData, false );
	// The second argument refreshes overlaps at once, since the detector may already be registered
	// with another size.
	mClearanceDetector->SetBoxExtent( FHologramHelpers::GetSearchBounds( Clearance, DetectorScale, MinDetectorExtent ).GetExtent(), true );

	if( UKRBuildGunStateBuild* const BuildState = GetOwningBuildState() )
	{
		BuildState->OnClearanceDetectorAdded( mClearanceDetector );
	}
}

// Hands out pointers into mClearanceData, not copies. They dangle as soon as that array is
// changed, so callers should use them at once and not keep them.
void AKRHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	for( const FKRClearanceData& Data : mClearanceData )
	{
		out_clearanceData.Add( &Data );
	}
}

// The actor being upgraded stands where the hologram goes, so without this entry it would be
// tested as an obstacle to its own upgrade.
void AKRHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	if( AActor* const Upgraded = GetUpgradedActor() )
	{
		out_ignoredActors.AddUnique( Upgraded );
	}
}

// AddUnique keeps a single entry per buildable even if the start of an overlap is reported twice;
// the first reported end then removes it.
void AKRHologram::OnNearbyBuildableOverlapBegin( AKRBuildable* buildable ) { mNearbyBuildables.AddUnique( buildable ); }

void AKRHologram::OnNearbyBuildableOverlapEnd( AKRBuildable* buildable ) { mNearbyBuildables.Remove( buildable ); }

// --- The check ---

void AKRHologram::CheckClearance( const FVector& locationOffset )
{
	TArray<const FKRClearanceData*> OwnBoxes;
	GetClearanceData( OwnBoxes );
	// Invalid boxes go before the spheres are made, because OwnBoxes and OwnSpheres are matched by
	// index from here on.
	OwnBoxes.RemoveAll( []( const FKRClearanceData* data ) { return !data->IsValid(); } );

	FTransform OwnTransform = GetActorTransform();
	// The offset moves only this copy of the transform. The boxes are tested as if the hologram
	// stood there, while the actor itself stays put.
	OwnTransform.AddToTranslation( locationOffset );
	TArray<FSphere> OwnSpheres;
	for( const FKRClearanceData* const Own : OwnBoxes )
	{
		OwnSpheres.Add( GetSphereAround( *Own, OwnTransform ) );
	}

	const TArray<AActor*> Actors = FindActorsAroundClearance( OwnBoxes, locationOffset );
	ForgetClearanceResultsExceptFor( Actors );

	for( AActor* const Actor : Actors )
	{
		// This comparison needs no boxes, so it also runs for a hologram without clearance. An
		// identical actor skips the box test and so gets no encroachment disqualifier on top.
		if( IsHologramIdenticalToActor( Actor, locationOffset ) )
		{
			AddConstructDisqualifier( UKRCDIdenticalOverlappingBuildable::StaticClass() );
			continue;
		}

		const TArray<FKRClearanceData> OtherBoxes = FHologramHelpers::GetClearanceDataOf( OwnBoxes.IsEmpty() ? nullptr : Actor );
		if( OtherBoxes.IsEmpty() )
		{
			continue;
		}

		const EClearanceOverlapResult Result = CheckClearanceAgainst( Actor, OtherBoxes, OwnBoxes, OwnSpheres, locationOffset );
		const EClearanceOverlapResult* const Cached = mCachedClearanceOverlapResults.Find( Actor );
		// Only a new or different result is passed on. Results of Soft, Soft, Block in three
		// checks in a row cause two calls, one for the first Soft and one for Block.
		if( !Cached || *Cached != Result )
		{
			mCachedClearanceOverlapResults.Add( Actor, Result );
			OnClearanceOverlapResultChanged( Actor, Result );
		}
	}
}

TArray<AActor*> AKRHologram::FindActorsAroundClearance( const TArray<const FKRClearanceData*>& ownBoxes, const FVector& locationOffset ) const
{
	FBox Query = FHologramHelpers::CreateBoxFromCombinedClearanceData( ownBoxes, false );
	// Adding the origin makes the hologram's own position part of the query. It also makes an
	// invalid box valid, as a single point, so a hologram without clearance still searches 1000
	// units in each direction.
	Query += FVector::ZeroVector;
	Query = Query.ExpandBy( ClearanceQueryMargin );

	TArray<AActor*> IgnoredActors;
	GetIgnoredClearanceActors( IgnoredActors );

	const FQuat Rotation = GetActorQuat();
	// Query is in the hologram's local space, so its centre has to be rotated before the location
	// is added. A box from 0 to 400 on X grows to -1000 to 1400, which puts its centre at 200 and
	// its half size at 1200.
	const FVector Centre = GetActorLocation() + locationOffset + Rotation.RotateVector( Query.GetCenter() );
	return FHologramHelpers::FindOverlappingActors( *GetWorld(), KRCollisionProfile::Clearance, Centre, Rotation, Query.GetExtent(), IgnoredActors );
}

void AKRHologram::ForgetClearanceResultsExceptFor( const TArray<AActor*>& actors )
{
	for( auto It = mCachedClearanceOverlapResults.CreateIterator(); It; ++It )
	{
		AActor* const Actor = It.Key();
		if( !actors.Contains( Actor ) )
		{
			// Removing through the iterator keeps the loop valid. The key was copied to Actor
			// first, as the entry is gone after this.
			It.RemoveCurrent();
			// An actor that is being destroyed only loses its entry; the others are reported as
			// COR_None so that their outline is hidden.
			if( IsValid( Actor ) )
			{
				OnClearanceOverlapResultChanged( Actor, EClearanceOverlapResult::COR_None );
			}
		}
	}
}

// Compares each pair of boxes until one blocks, and adds the matching disqualifiers on the way.
// ownSpheres must hold one sphere per entry of ownBoxes, in the same order and with the same
// offset applied.
EClearanceOverlapResult AKRHologram::CheckClearanceAgainst( AActor* actor, const TArray<FKRClearanceData>& otherBoxes,
	const TArray<const FKRClearanceData*>& ownBoxes, const TArray<FSphere>& ownSpheres, const FVector& locationOffset )
{
	EClearanceOverlapResult Worst = EClearanceOverlapResult::COR_None;
	for( const FKRClearanceData& Other : otherBoxes )
	{
		const FSphere OtherSphere = GetSphereAround( Other, actor->GetActorTransform() );
		for( int32 Index = 0; Index < ownBoxes.Num(); ++Index )
		{
			// A blueprint can have thousands of boxes, and few are near the other one.
			if( AreFarApart( ownSpheres[ Index ], OtherSphere ) )
			{
				continue;
			}
			const EClearanceOverlapResult Result = TestClearanceOverlap( *ownBoxes[ Index ], Other, actor, locationOffset );
			if( Result == EClearanceOverlapResult::COR_None )
			{
				continue;
			}

			const TSubclassOf<UKRConstructDisqualifier> Disqualifier = GetConstructDisqualifierFromClearanceOverlap( Result, actor );
			if( Disqualifier )
			{
				AddConstructDisqualifier( Disqualifier );
			}
			// A soft overlap is raised to Block when its disqualifier is not a soft one, so the
			// outline agrees with whether building is possible. Nothing can be worse than Block,
			// so the remaining pairs are skipped.
			if( Result == EClearanceOverlapResult::COR_Block || ( Disqualifier && !UKRConstructDisqualifier::GetIsSoftDisqualifier( Disqualifier ) ) )
			{
				return EClearanceOverlapResult::COR_Block;
			}
			// None and Block have both left the loop body by now, so a plain assignment cannot
			// lower an earlier result.
			Worst = Result;
		}
	}
	return Worst;
}

EClearanceOverlapResult AKRHologram::TestClearanceOverlap(
	const FKRClearanceData& clearanceData, const FKRClearanceData& otherClearanceData, AActor* otherActor, const FVector& locationOffset ) const
{
	if( !clearanceData.IsValid() || !otherActor || !otherClearanceData.IsValid() )
	{
		return EClearanceOverlapResult::COR_None;
	}

	const bool IsSoft = clearanceData.Type == EClearanceType::CT_Soft;
	const bool IsOtherSoft = otherClearanceData.Type == EClearanceType::CT_Soft;
	// Two soft boxes may share space if this hologram's box says so; the response of the other box
	// is not consulted.
	if( IsSoft && IsOtherSoft && clearanceData.SoftClearanceResponse == ESoftClearanceOverlapResponse::SCOR_IgnoreBothSoft )
	{
		return EClearanceOverlapResult::COR_None;
	}

	AKRBuildableBlueprintDesigner* const Designer = Cast<AKRBuildableBlueprintDesigner>( otherActor );
	if( Designer && mAllowEdgePlacementInDesignerEvenOnIntersect && CanIntersectWithDesigner( Designer ) )
	{
		return EClearanceOverlapResult::COR_None;
	}

	FTransform OwnTransform = GetActorTransform();
	OwnTransform.AddToTranslation( locationOffset );
	const FPlacedClearanceBox Own( clearanceData, OwnTransform );
	const FPlacedClearanceBox Other( otherClearanceData, otherActor->GetActorTransform() );
	// Six directions are tried, three from each box. One that separates them is enough to rule out
	// an overlap; if none does, the boxes count as overlapping, which can include tilted boxes
	// that only a direction across two edges would separate.
	if( Own.HasFaceSeparatingFrom( Other ) || Other.HasFaceSeparatingFrom( Own ) )
	{
		return EClearanceOverlapResult::COR_None;
	}

	// Soft against an ordinary box gives Soft, soft against CT_BlockEverything gives Block, and
	// two boxes that are not soft give Block.
	const bool BlocksEverything = clearanceData.Type == EClearanceType::CT_BlockEverything || otherClearanceData.Type == EClearanceType::CT_BlockEverything;
	return ( IsSoft || IsOtherSoft ) && !BlocksEverything ? EClearanceOverlapResult::COR_Soft : EClearanceOverlapResult::COR_Block;
}

bool AKRHologram::CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const
{
	return designer->IsTransformOnPerimeterOfDesigner( GetActorTransform() );
}

TSubclassOf<UKRConstructDisqualifier> AKRHologram::GetConstructDisqualifierFromClearanceOverlap(
	const EClearanceOverlapResult& overlapResult, AActor* otherActor ) const
{
	// Only a blocking overlap gets the designer's own disqualifier. A soft one goes on to the
	// cases below, which pick by the kind of actor before they look at the result.
	if( overlapResult == EClearanceOverlapResult::COR_Block && Cast<AKRBuildableBlueprintDesigner>( otherActor ) )
	{
		return UKRCDIntersectingBlueprintDesigner::StaticClass();
	}
	if( Cast<AKRCharacterPlayer>( otherActor ) )
	{
		return UKRCDEncroachingPlayer::StaticClass();
	}
	if( Cast<AKRCreature>( otherActor ) )
	{
		return UKRCDEncroachingCreature::StaticClass();
	}
	if( Cast<AKRVehicle>( otherActor ) )
	{
		return UKRCDEncroachingVehicle::StaticClass();
	}
	if( Cast<AKRDestructibleActor>( otherActor ) || Cast<AKRResourceDeposit>( otherActor ) )
	{
		return UKRCDInvalidPlacement::StaticClass();
	}
	return overlapResult == EClearanceOverlapResult::COR_Soft ? UKRCDEncroachingSoftClearance::StaticClass() : UKRCDEncroachingClearance::StaticClass();
}

// --- Outlines ---

UKROutlineComponent* AKRHologram::GetBuilderOutline() const
{
	// Null if the hologram has no build gun or the gun has no character; callers must check for
	// it.
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	const AKRCharacterPlayer* const Builder = BuildGun ? BuildGun->GetInstigatorCharacter() : nullptr;
	return Builder ? Builder->GetOutline() : nullptr;
}

// Changes only what the builder sees. The disqualifiers were added earlier, in
// CheckClearanceAgainst, and do not depend on an outline being available.
void AKRHologram::OnClearanceOverlapResultChanged( AActor* otherActor, EClearanceOverlapResult result )
{
	UKROutlineComponent* const Outline = GetBuilderOutline();
	if( !Outline )
	{
		return;
	}
	switch( result )
	{
	case EClearanceOverlapResult::COR_None: Outline->HideOutline( otherActor ); break;
	case EClearanceOverlapResult::COR_Soft: Outline->ShowOutline( otherActor, EOutlineColor::OC_SOFTCLEARANCEOVERLAP, true, false ); break;
	case EClearanceOverlapResult::COR_Block: Outline->ShowOutline( otherActor, EOutlineColor::OC_RED, true, false ); break;
	}
}
