#include "Buildables/KRBuildableRailroadTrack.h"

#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRSplineShape.h"
#include "KRActorIndex.h"
#include "Railroad/KRRailroadDisqualifiers.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRRailroadVehicle.h"

static bool IsStandingVehicle( const AKRRailroadVehicle* vehicle ) { return IsValid( vehicle ) && !vehicle->GetIsDismantled(); }

bool AKRBuildableRailroadTrack::HasStandingVehicles() const
{
	for( const AKRRailroadVehicle* const Vehicle : mVehicles )
	{
		if( IsStandingVehicle( Vehicle ) )
		{
			return true;
		}
	}
	return false;
}

bool AKRBuildableRailroadTrack::CanDismantle_Implementation() const { return Super::CanDismantle_Implementation() && !HasStandingVehicles(); }

void AKRBuildableRailroadTrack::GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const
{
	// The track of a platform can only fall after the platform.
	Super::GetDismantleDependencies_Implementation( out_dismantleDependencies );
	for( AKRRailroadVehicle* const Vehicle : mVehicles )
	{
		out_dismantleDependencies.Add( Vehicle );
	}
}

void AKRBuildableRailroadTrack::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	// Clients ask here too. Their list of a track's vehicles lacks those that already stood there when they came into view, so this looks at all vehicles.
	const auto IsLeftBehind = [ this, &allSelectedActors ]( AKRRailroadVehicle* vehicle )
	{ return vehicle->GetTrackPosition().Track == this && IsStandingVehicle( vehicle ) && !allSelectedActors.Contains( vehicle ); };
	if( UKRActorIndex::Find<AKRRailroadVehicle>( GetWorld() ).ContainsByPredicate( IsLeftBehind ) )
	{
		out_dismantleDisqualifiers.AddUnique( mIsOwnedByPlatform ? UKRDDRailroadPlatformHasVehicles::StaticClass() : UKRDDRailwayHasVehicles::StaticClass() );
	}
}

void AKRBuildableRailroadTrack::Dismantle_Implementation()
{
	const auto DismantleSwitchControl = []( const UKRRailroadTrackConnectionComponent* connection )
	{
		if( AKRBuildableRailroadSwitchControl* const Control = connection->GetSwitchControl() )
		{
			IKRDismantleInterface::Execute_Dismantle( Control );
		}
	};
	for( UKRRailroadTrackConnectionComponent* const Connection : mConnections )
	{
		DismantleSwitchControl( Connection );
		// The track stands until it has dissolved, and until then nothing new could tell its joints from live ones.
		for( UKRRailroadTrackConnectionComponent* const Joined : Connection->GetConnections() )
		{
			Joined->RemoveConnection( Connection );
			if( !Joined->IsFacingSwitch() )
			{
				DismantleSwitchControl( Joined ); // It has no choice left.
			}
		}
	}
	LeaveSignals();
	Super::Dismantle_Implementation();
}

void AKRBuildableRailroadTrack::CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints,
	const FTransform& transform, TArray<FKRClearanceData>& out_clearanceData, float maxDistance )
{
	// The boxes begin at the height of the rails.
	constexpr double HalfWidth = 120.0;
	constexpr double HalfHeight = 50.0;
	const int32 FirstNew = out_clearanceData.Num();
	KRSplineShape::AppendClearance( splineComponent, splinePoints, transform, FVector2D( HalfWidth, HalfHeight ), maxDistance, out_clearanceData );
	const FVector Raise = transform.InverseTransformVectorNoScale( FVector( 0.0, 0.0, HalfHeight ) );
	for( int32 Index = FirstNew; Index < out_clearanceData.Num(); ++Index )
	{
		out_clearanceData[ Index ].RelativeTransform.AddToTranslation( Raise );
	}
}

void AKRBuildableRailroadTrack::GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const
{
	Super::GetClearanceData_Implementation( out_data );
	if( mCachedClearanceData.IsEmpty() )
	{
		if( !HasActorBegunPlay() && KRSplineShape::AreUsable( mSplineData ) )
		{
			// The component only mirrors mSplineData, so filling it early changes nothing about the track.
			const_cast<AKRBuildableRailroadTrack*>( this )->PopulateSplineComponentFromSplinePointsData();
		}
		CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), mCachedClearanceData );
	}
	out_data.Append( mCachedClearanceData );
}

TArray<FInstanceData> AKRBuildableRailroadTrack::GetActorLightweightInstanceData_Implementation() const
{
	constexpr int32 FirstBendFloatOfTracks = 15;
	FInstanceData Template;
	Template.StaticMesh = mMesh;
	Template.CollisionProfileName = TEXT( "BlockAll" );
	Template.NumCustomDataFloats = 33;
	return KRSplineShape::MakeInstances( *mSplineComponent, mMeshLength, Template, 1.f, FirstBendFloatOfTracks );
}
