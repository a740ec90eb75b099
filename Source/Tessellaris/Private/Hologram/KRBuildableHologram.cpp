/*
 * Gives a buildable's hologram its look, its placement rules and its nudging. At set-up, each
 * component template of the buildable is turned into a registered copy on the hologram, and its
 * conveyor, pipe and power connections get tagged marker meshes in the material of their
 * direction. The construct message carries the port directions, while the feet of legs are traced
 * anew after it is read. The checks then add disqualifiers for a bad floor, for mixing a blueprint
 * designer with the world outside it, and compare the hologram with what already stands there. The
 * snapped building, floor and wall are shared state that steers both the checks and the nudging.
 */
#include "Hologram/KRBuildableHologram.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableWalkway.h"
#include "Buildables/KRBuildableWall.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRFactorySettings.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Power/KRPowerConnectionComponent.h"
#include "TimerManager.h"
#include "UObject/UObjectHash.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableHologram )

const FName AKRBuildableHologram::mInputConnectionMeshTag( TEXT( "InputConnection" ) );
const FName AKRBuildableHologram::mOutputConnectionMeshTag( TEXT( "OutputConnection" ) );
const FName AKRBuildableHologram::mNeutralConnectionMeshTag( TEXT( "NeutralConnection" ) );
const FName AKRBuildableHologram::mPowerConnectionMeshTag( TEXT( "PowerConnection" ) );

namespace
{
	constexpr float ConveyorArrowHeight = 70.f;

	/** A building that stands no further than this from the hologram is at the same place. */
	constexpr double IdenticalBuildingDistance = 10.0;

	/** The floor is looked for with a small sphere, from above the hologram's origin to below it. */
	constexpr float FloorProbeRadius = 5.f;
	constexpr double FloorProbeAbove = 50.0;
	constexpr double FloorProbeBelow = 150.0;

	/** Creates the markers of one connection. */
	class FConnectionMarkers
	{
	public:
		// With a parent given, the markers hang on it and the connection's relative transform
		// becomes their base. Without one they hang on the connection itself and the base is the
		// identity. The relative transform is taken as it is, so a given parent must stand for the
		// same frame that the connection is attached in.
		FConnectionMarkers( USceneComponent& connection, USceneComponent* attachParent, UMaterialInterface* material, FName tag )
			: mParent( attachParent ? *attachParent : connection )
			, mBase( attachParent ? connection.GetRelativeTransform() : FTransform::Identity )
			, mMaterial( material )
			, mTag( tag )
		{}

		static FConnectionMarkers OfPort( USceneComponent& connection, USceneComponent* attachParent, bool isOutput )
		{
			const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
			return isOutput
				? FConnectionMarkers( connection, attachParent, Settings.mDefaultOutputConnectionMaterial, AKRBuildableHologram::mOutputConnectionMeshTag )
				: FConnectionMarkers( connection, attachParent, Settings.mDefaultInputConnectionMaterial, AKRBuildableHologram::mInputConnectionMeshTag );
		}

		UStaticMeshComponent* Add( UStaticMesh* mesh ) const { return FHologramHelpers::CreateMarkerMesh( mParent, mesh, mMaterial, mBase, { mTag } ); }

		void AddFrame( UStaticMesh* mesh ) const { UKRBlueprintFunctionLibrary::ShowOutline( Add( mesh ), EOutlineColor::OC_HOLOGRAM ); }

		void AddArrow( UStaticMesh* mesh, bool isOutput, float height ) const
		{
			// The left transform is applied first, so the arrow is laid out in the connection's
			// own frame and then carried to its place. The base is rebuilt from rotation and
			// location alone, which keeps a scale on the connection from stretching the arrow or
			// its height.
			const FTransform Arrow = FHologramHelpers::GetConnectionArrowTransform( isOutput, height ) * FTransform( mBase.GetRotation(), mBase.GetLocation() );
			FHologramHelpers::CreateMarkerMesh( mParent, mesh, mMaterial, Arrow, { mTag } );
		}

	private:
		USceneComponent& mParent;
		FTransform mBase;
		UMaterialInterface* mMaterial;
		FName mTag;
	};
}

AKRBuildableHologram::AKRBuildableHologram()
{
	mCanNudgeHologram = true;
	mUseBuildClearanceOverlapSnapp = true;
}

void AKRBuildableHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableHologram, mSnappedBuilding );
}

// --- Set-up ---

void AKRBuildableHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildablePillar::StaticClass() );
	AddValidHitClass( AKRBuildableBeam::StaticClass() );
	AddValidHitClass( AKRBuildableWalkway::StaticClass() );

	// The default object stands in for a building here, as no building exists yet; it is null if
	// the build class is of another kind.
	if( const AKRBuildable* const Defaults = GetDefaultBuildable<AKRBuildable>() )
	{
		Defaults->CreateAttachmentPointsFromComponents( mAttachmentPoints, this );

		mDefaultSwatch = Defaults->GetDefaultSwatchCustomizationOverride( this );
		mCustomizationData.SwatchDesc = mDefaultSwatch;
		mCustomizationData.Initialize( GetWorld()->GetGameState<AKRGameState>() );
		// The spawn ends by giving every hologram the default colours.
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableHologram::DelayApplyPrimitiveData );
	}

	CreateGuidelineMeshComponent();
}

// Returns the class default object, which is shared by the whole class and must be read, not
// changed. A missing or unrelated build class gives a warning and null, so callers have to test
// the result.
AActor* AKRBuildableHologram::FindDefaultBuildable( const UClass* buildableClass ) const
{
	if( mBuildClass && mBuildClass->IsChildOf( buildableClass ) )
	{
		return mBuildClass.GetDefaultObject();
	}
	UE_LOG( LogBuilding, Warning, TEXT( "\"%s\": Tried to GetDefaultBuildable of class \"%s\" but was not able to. BuildClass is \"%s\"" ), *GetName(),
		*buildableClass->GetName(), *GetNameSafe( mBuildClass.Get() ) );
	return nullptr;
}

// Sorts the template by type. A connection is copied, given its markers and cached, in that order;
// whatever matches none of the types is left to the parent class.
USceneComponent* AKRBuildableHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	const auto RegisterCopy = [ & ]( auto* typedTemplate )
	{
		auto* const Copy = DuplicateComponent( attachParent, typedTemplate, componentName );
		// Attached before it is registered, because SetupAttachment is meant for components that
		// are not registered yet.
		Copy->SetupAttachment( attachParent, attachSocketName );
		Copy->RegisterComponent();
		return Copy;
	};

	if( UKRFactoryConnectionComponent* const Template = Cast<UKRFactoryConnectionComponent>( componentTemplate ) )
	{
		UKRFactoryConnectionComponent* const Port = RegisterCopy( Template );
		SetupFactoryConnectionMesh( Port, mUseConveyorConnectionFrameMesh, mUseConveyorConnectionArrowMesh );
		mCachedFactoryConnectionComponents.Add( Port );
		return Port;
	}
	if( UKRPowerConnectionComponent* const Template = Cast<UKRPowerConnectionComponent>( componentTemplate ) )
	{
		UKRPowerConnectionComponent* const Socket = RegisterCopy( Template );
		SetupPowerConnectionMesh( Socket );
		mCachedPowerConnectionComponents.Add( Socket );
		return Socket;
	}
	if( UKRPipeConnectionComponentBase* const Template = Cast<UKRPipeConnectionComponentBase>( componentTemplate ) )
	{
		UKRPipeConnectionComponentBase* const Connector = RegisterCopy( Template );
		SetupPipeConnectionMesh( Connector, mUsePipeConnectionFrameMesh, mUsePipeConnectionArrowMesh );
		// Other kinds of pipe connection get their markers too, but stay out of the cache, which
		// holds the fluid type.
		if( UKRPipeConnectionComponent* const FluidConnector = Cast<UKRPipeConnectionComponent>( Connector ) )
		{
			mCachedPipeConnectionComponents.Add( FluidConnector );
		}
		return Connector;
	}
	if( UKRFactoryLegsComponent* const Template = Cast<UKRFactoryLegsComponent>( componentTemplate ) )
	{
		// The first legs component wins. A second one is reported and then falls through to the
		// parent class, so mLegs keeps pointing at the first.
		if( !mLegs )
		{
			mLegs = RegisterCopy( Template );
			return mLegs;
		}
		UE_LOG( LogHologram, Warning, TEXT( "%s::SetupComponent, multiple leg components found on '%s', only one is supported!" ), *GetName(),
			*GetNameSafe( mBuildClass.Get() ) );
	}
	return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
}

// Marks a conveyor port that is still free. A port with a partner needs no hint, and one whose
// direction is neither input nor output gets no marker, as there would be no material or arrow to
// fit it.
void AKRBuildableHologram::SetupFactoryConnectionMesh(
	UKRFactoryConnectionComponent* connection, bool useFrameMesh, bool useArrowMesh, USceneComponent* attachParent )
{
	if( !IsValid( connection ) || IsValid( connection->GetConnection() ) )
	{
		return;
	}
	const bool IsOutput = connection->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT;
	if( !IsOutput && connection->GetDirection() != EFactoryConnectionDirection::FCD_INPUT )
	{
		return;
	}

	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	const FConnectionMarkers Markers = FConnectionMarkers::OfPort( *connection, attachParent, IsOutput );
	if( useFrameMesh )
	{
		Markers.AddFrame( Settings.mDefaultConveyorConnectionFrameMesh );
	}
	if( useArrowMesh )
	{
		Markers.AddArrow( Settings.mDefaultConveyorConnectionArrowMesh, IsOutput, ConveyorArrowHeight );
	}
}

void AKRBuildableHologram::SetupPipeConnectionMesh(
	UKRPipeConnectionComponentBase* connection, bool useFrameMesh, bool useArrowMesh, USceneComponent* attachParent )
{
	if( !IsValid( connection ) || connection->IsConnected() )
	{
		return;
	}
	const bool IsOutput = connection->GetPipeConnectionType() == EPipeConnectionType::PCT_PRODUCER;
	// A connection that neither produces nor consumes still gets its frame, in the neutral
	// material, but no arrow, since there is no direction to show.
	const bool HasDirection = IsOutput || connection->GetPipeConnectionType() == EPipeConnectionType::PCT_CONSUMER;

	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	const FConnectionMarkers Markers = HasDirection
		? FConnectionMarkers::OfPort( *connection, attachParent, IsOutput )
		: FConnectionMarkers( *connection, attachParent, Settings.mDefaultNeutralConnectionMaterial, mNeutralConnectionMeshTag );
	if( useFrameMesh )
	{
		Markers.AddFrame( Settings.mDefaultPipeConnectionFrameMesh );
	}
	if( useArrowMesh && HasDirection )
	{
		Markers.AddArrow( Settings.mDefaultPipeConnectionArrowMesh, IsOutput, 0.f );
	}
}

void AKRBuildableHologram::SetupPowerConnectionMesh( UKRPowerConnectionComponent* connection, USceneComponent* attachParent )
{
	if( IsValid( connection ) && !connection->IsHidden() )
	{
		const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
		FConnectionMarkers( *connection, attachParent, Settings.mDefaultPowerConnectionMaterial, mPowerConnectionMeshTag )
			.Add( Settings.mDefaultPowerConnectionMesh );
	}
}

// Marks the connections of a given building on another component. Whether frames and arrows are
// wanted is read from the default object of the building's own hologram class, not from this
// hologram. If that class is unset or of another kind, both are shown.
void AKRBuildableHologram::SetupConnectionMeshesOf( const AKRBuildable& buildable, USceneComponent& attachParent )
{
	const AKRBuildableHologram* const Hologram = Cast<AKRBuildableHologram>( buildable.mHologramClass.GetDefaultObject() );
	for( UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( &buildable ) )
	{
		SetupFactoryConnectionMesh(
			Port, !Hologram || Hologram->mUseConveyorConnectionFrameMesh, !Hologram || Hologram->mUseConveyorConnectionArrowMesh, &attachParent );
	}
	for( UKRPipeConnectionComponentBase* const Connector : TInlineComponentArray<UKRPipeConnectionComponentBase*>( &buildable ) )
	{
		SetupPipeConnectionMesh(
			Connector, !Hologram || Hologram->mUsePipeConnectionFrameMesh, !Hologram || Hologram->mUsePipeConnectionArrowMesh, &attachParent );
	}
	for( UKRPowerConnectionComponent* const Socket : TInlineComponentArray<UKRPowerConnectionComponent*>( &buildable ) )
	{
		SetupPowerConnectionMesh( Socket, &attachParent );
	}
}

void AKRBuildableHologram::ApplyMeshPrimitiveData( const FFactoryCustomizationData& customizationData )
{
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, customizationData, customizationData.ColorSlot );
}

// --- The construct message ---

void AKRBuildableHologram::PreConstructMessageSerialization()
{
	Super::PreConstructMessageSerialization();
	FindSnappedTemporaryAgain();
}

// The same loop writes the message on the sender and reads it on the receiver. Neither a count nor
// a name goes with the directions, so both sides must have the same ports in the same order, and a
// change of the ports between the two would shift each later value.
void AKRBuildableHologram::SerializeConstructMessage( FArchive& ar, FNetConstructionID id )
{
	Super::SerializeConstructMessage( ar, id );

	for( UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( this ) )
	{
		EFactoryConnectionDirection Direction = Port->GetDirection();
		ar << Direction;
		// A value outside the enum marks the archive as failed and ends the loop before it can
		// reach a port. Ports handled earlier keep the directions they were given.
		if( ar.IsError() || Direction >= EFactoryConnectionDirection::FCD_MAX )
		{
			ar.SetError();
			return;
		}
		Port->SetDirection( Direction );
	}
}

void AKRBuildableHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	if( mLegs )
	{
		// The feet are not in the message, and those of this machine's last aim belong to another place.
		const FVector Ground = GetActorLocation() - FVector::UpVector * GetHologramHoverHeight();
		mLegs->SetFeetOffsets( mLegs->TraceFeetOffsets( FTransform( GetActorQuat(), Ground ), nullptr ) );
	}
}

// --- Checks ---

bool AKRBuildableHologram::CanReplace( const AActor* actor ) const { return FHologramHelpers::IsStanding( actor ) && actor->GetClass() != mBuildClass; }

void AKRBuildableHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// The floor of a hologram with legs is judged by its feet, in AdjustForGround.
	if( !GetUpgradedActor() && !mLegs )
	{
		CheckValidFloor();
	}
	CheckBlueprintCommingling();
}

// Works in two stages: a wide overlap query collects candidates, then class, location, rotation
// and shape are compared closely. The angle tolerance is in radians, about 1.1 degrees. The
// upgraded building is kept out of the query, as the hologram is meant to stand in its place.
bool AKRBuildableHologram::IsAlreadyBuilt() const
{
	constexpr double LocationTolerance = 1.0;
	constexpr double AngleTolerance = 0.02;
	constexpr double QueryExtent = 50.0; // The mesh of a building may begin beside its origin.

	const TArray<AActor*> Actors = FHologramHelpers::FindOverlappingActors(
		*GetWorld(), KRCollisionProfile::Clearance, GetActorLocation(), GetActorQuat(), FVector( QueryExtent ), { GetUpgradedActor() } );
	return Actors.ContainsByPredicate(
		[ & ]( AActor* actor )
		{
			if( actor->GetClass() != mBuildClass || !FHologramHelpers::IsStanding( actor ) )
			{
				return false;
			}
			const FTransform Transform = FHologramHelpers::GetInstanceActorTransform( *actor );
			return Transform.GetLocation().Equals( GetActorLocation(), LocationTolerance )
				&& Transform.GetRotation().AngularDistance( GetActorQuat() ) < AngleTolerance && HasShapeOf( *actor );
		} );
}

bool AKRBuildableHologram::HasShapeOf( AActor& building ) const
{
	// Two lifts may begin at the same place, one on each side of a hole.
	TArray<AActor*> IgnoredActors;
	GetIgnoredClearanceActors( IgnoredActors );
	// The offset is zero because the caller asks about the hologram's present place. An ignored
	// actor, such as the building snapped to, counts as a different building even if it is near
	// enough.
	return !IgnoredActors.Contains( &building ) && IsHologramIdenticalToActor( &building, FVector::ZeroVector );
}

void AKRBuildableHologram::CheckClearance( const FVector& locationOffset )
{
	// The far end of a row lies beyond the builder's converters, and on the server so may the whole placement of a message.
	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		// Has to run before the parent's check, so that the buildings turned into temporaries are
		// there to be found. The search is centred on the offset place and has the same radius as
		// IsHologramIdenticalToActor, so the two agree on what counts as the same place.
		Lightweights->SpawnTemporariesNear( GetParentNativeClass( mBuildClass ), GetActorLocation() + locationOffset, IdenticalBuildingDistance );
	}
	Super::CheckClearance( locationOffset );
}

void AKRBuildableHologram::CheckValidFloor()
{
	// A building that is snapped to gives the support itself, so the ground below does not matter.
	if( mSnappedBuilding || !mNeedsValidFloor )
	{
		return;
	}

	FCollisionResponseParams Responses;
	// Blueprint proxies are ignored, as they would otherwise stop the probe in place of a real
	// floor.
	Responses.CollisionResponse.SetResponse( KRCollisionChannel::BlueprintProxy, ECR_Ignore );

	// Without a hit the normal stays zero, which is too steep for every angle below 90 degrees.
	FHitResult Floor;
	const FVector Location = GetActorLocation();
	GetWorld()->SweepSingleByChannel( Floor, Location + FVector::UpVector * FloorProbeAbove, Location - FVector::UpVector * FloorProbeBelow, FQuat::Identity,
		KRCollisionChannel::BuildGun, FCollisionShape::MakeSphere( FloorProbeRadius ), FCollisionQueryParams::DefaultQueryParam, Responses );
	// The upward part of the normal is the cosine of the slope. With a limit of 60 degrees the
	// left side is 0.5: level ground has 1.0 and passes, while a slope of exactly 60 degrees is
	// already refused. A probe that starts inside something has no usable normal and is refused as
	// well.
	if( Floor.bStartPenetrating || FMath::Cos( FMath::DegreesToRadians( mMaxPlacementFloorAngle ) ) >= Floor.Normal.Z )
	{
		AddConstructDisqualifier( UKRCDInvalidFloor::StaticClass() );
	}
}

// Compares the designer found at the hologram with the one found at the building it is snapped to.
// Equal results pass, also when both places lie in no designer. Snapping to a designer itself is
// exempt.
void AKRBuildableHologram::CheckBlueprintCommingling()
{
	if( mSnappedBuilding && !mSnappedBuilding->IsA<AKRBuildableBlueprintDesigner>()
		&& FindBlueprintDesignerAt( GetActorLocation() ) != FindBlueprintDesignerAt( mSnappedBuilding->GetActorLocation() ) )
	{
		AddConstructDisqualifier( UKRCDDesignerWorldCommingling::StaticClass() );
	}
}

// For a hologram with two ends, which may lie in different places even though it has one origin. A
// missing end leaves nothing to compare and passes.
void AKRBuildableHologram::CheckOwnEndsForCommingling( const UKRConnectionComponent* start, const UKRConnectionComponent* end )
{
	if( start && end && FindBlueprintDesignerAt( start->GetComponentLocation() ) != FindBlueprintDesignerAt( end->GetComponentLocation() ) )
	{
		AddConstructDisqualifier( UKRCDDesignerWorldCommingling::StaticClass() );
	}
}

void AKRBuildableHologram::CheckSnappedEndForCommingling( const UKRConnectionComponent* snappedConnection )
{
	// The designer is the one that the connection reports, not the one found at its location, and
	// it must be the hologram's own. Two nulls match, which is the case for building in the open
	// world.
	if( snappedConnection && snappedConnection->GetOuterBlueprintDesigner() != mBlueprintDesigner )
	{
		AddConstructDisqualifier( UKRCDDesignerWorldCommingling::StaticClass() );
	}
}

// Compares the nearest native classes, so two blueprint classes with the same native parent count
// as one kind. The distance is squared: 7 units along each of two axes gives 98 and is the same
// place, 8 and 7 gives 113 and is not. A null actor fails the cast and returns false.
bool AKRBuildableHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	return Cast<AKRBuildable>( actor ) && GetParentNativeClass( actor->GetClass() ) == GetParentNativeClass( mBuildClass )
		&& FVector::DistSquared( FHologramHelpers::GetInstanceActorTransform( *actor ).GetLocation(), GetActorLocation() + hologramLocationOffset )
		<= FMath::Square( IdenticalBuildingDistance );
}

void AKRBuildableHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	// A snapped building is bound to touch the hologram and must not block it. A designer is not
	// ignored here; HandleClearanceSnapping adds it to its own list instead.
	if( mSnappedBuilding && !mSnappedBuilding->IsA<AKRBuildableBlueprintDesigner>() )
	{
		out_ignoredActors.AddUnique( mSnappedBuilding );
	}
}

// --- Nudging ---

ENudgeFailReason AKRBuildableHologram::NudgeOnSnappedWall( const FVector& nudgeInput, const FHitResult& hitResult )
{
	// World up serves as the face's upward direction when the snapped actor is not a wall.
	FVector UpFace = FVector::UpVector;
	if( const AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( mSnappedWall ) )
	{
		float FaceLength = 0.f;
		Wall->CalculateLocalSnapOffset( UpFace, FaceLength );
		UpFace = Wall->GetActorTransform().TransformVector( UpFace );
	}
	// The larger input decides between moving up the face and along it, so one nudge does not go
	// diagonally; equal inputs go up or down.
	if( FMath::Abs( nudgeInput.X ) >= FMath::Abs( nudgeInput.Y ) )
	{
		return AddNudgeOffset( UpFace * nudgeInput.X * GetNudgeDistance() );
	}

	// Up crossed with the flat view direction points to the player's right. Looking straight up or
	// down leaves no flat direction, so the sideways offset becomes zero.
	const FVector ViewRight = FVector::UpVector ^ ( hitResult.TraceEnd - hitResult.TraceStart ).GetSafeNormal2D();
	const FVector AlongFace = mSnappedDirection ^ UpFace;
	// The direction enters twice, so its sign cancels out: whichever way the cross product points,
	// a positive input moves to the player's right. The dot product also shortens the step at a
	// slant; at 0.5 the hologram moves half the nudge distance.
	return AddNudgeOffset( AlongFace * ( ViewRight | AlongFace ) * nudgeInput.Y * GetNudgeDistance() );
}

FTransform AKRBuildableHologram::GetNudgeSpaceTransform() const
{
	// A snapped floor lends its own frame, so that offsets follow the floor's edges when it is
	// turned against the world.
	return IsValid( mSnappedFloor ) ? mSnappedFloor->GetActorTransform() : Super::GetNudgeSpaceTransform();
}

ENudgeFailReason AKRBuildableHologram::NudgeTowardsWorldDirection( const FVector& direction )
{
	return IsValid( mSnappedFloor ) ? NudgeAlongNearestAxis( direction, mSnappedFloor->GetActorQuat() ) : Super::NudgeTowardsWorldDirection( direction );
}
