/*
 * Finds the lines along which a hologram can line up with nearby buildings, moves the hologram
 * onto the best one and draws them. GatherNearbyGuidelines picks candidate actors, lets
 * FGuidelineSearch test them in parallel and joins the results; snapping and drawing both start
 * from such a list. The chosen line stays in mGuidelineSnapResult, which drawing reads, so a snap
 * has to come before ShowNearbyGuidelines to be shown in the same pass.
 * CreateGuidelineMeshComponent has to run before lines are drawn or cleared, because those methods
 * use the mesh component without a check.
 */
#include "Hologram/KRBuildableHologram.h"

#include "Async/ParallelFor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Materials/MaterialInstance.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Settings/KRGameUserSettings.h"

#include <tuple>

namespace
{
	// This is both the number of parallel tasks and the number of separate result arrays in
	// GatherNearbyGuidelines. The order of the joined result does not depend on it.
	constexpr int32 NumGuidelineChunks = 8;

	/** A building that stands this much higher or lower gives no guideline. */
	constexpr double MaxGuidelineHeightDifference = 800.0;

	/** The path of a centre line is traced this far above the floor. */
	constexpr double CentreLineTraceHeight = 50.0;

	/** The length and the width of the unscaled guideline mesh. */
	constexpr double GuidelineMeshSize = 100.0;

	/** A line's material takes the colours of its two ends, and whether the flow leads towards the hologram. */
	constexpr int32 NumGuidelineCustomFloats = 7;

	// A connection that is neither input nor output counts as GLCT_Any, which the alignment test
	// treats as two-way. GLCT_None is left for null and for kinds other than factory ports and
	// pipes.
	EGuideLineConnectionType GetGuidelineConnectionType( const UKRConnectionComponent* connection )
	{
		const auto Choose = []( bool isInput, bool isOutput )
		{
			if( isInput )
			{
				return EGuideLineConnectionType::GLCT_Input;
			}
			return isOutput ? EGuideLineConnectionType::GLCT_Output : EGuideLineConnectionType::GLCT_Any;
		};
		if( const UKRFactoryConnectionComponent* const Port = Cast<UKRFactoryConnectionComponent>( connection ) )
		{
			return Choose( Port->GetDirection() == EFactoryConnectionDirection::FCD_INPUT, Port->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT );
		}
		if( const UKRPipeConnectionComponent* const Pipe = Cast<UKRPipeConnectionComponent>( connection ) )
		{
			const EPipeConnectionType Type = Pipe->GetPipeConnectionType();
			return Choose( Type == EPipeConnectionType::PCT_CONSUMER, Type == EPipeConnectionType::PCT_PRODUCER );
		}
		return EGuideLineConnectionType::GLCT_None;
	}

	/** Returns where the hologram's origin goes if its connection is moved sideways onto the nearer axis of the guideline. */
	FVector ProjectOntoGuideline( const FKRHologramGuidelineData& guideline, const FVector& location )
	{
		const FTransform& Frame = guideline.mGuidelineTransform;
		// Clearing the smaller of the local X and Y moves the point onto the nearer axis and keeps
		// its local height. A local position of (300, 20, 5) becomes (300, 0, 5); if both are
		// equally large, X is cleared.
		FVector Local = Frame.InverseTransformPosition( location );
		( FMath::Abs( Local.Y ) < FMath::Abs( Local.X ) ? Local.Y : Local.X ) = 0.0;

		// The origin has to stand beside the line by the connection's sideways offset, so that the
		// connection itself lies on it. With Side (0, 1, 0) and an offset of (100, 50, 0) the
		// origin moves by -50 along Y, and the 100 ahead is ignored.
		const FVector Side = Frame.GetRotation().GetRightVector();
		return Frame.TransformPosition( Local ) - Side * ( guideline.mConnectionOffset.X * Side.X + guideline.mConnectionOffset.Y * Side.Y );
	}

	/**
	 * Decides between two guidelines that are equally near. They are listed in the order in which the player has approached their buildings, and the server
	 * may have seen another one.
	 */
	bool StartsBefore( const FKRHologramGuidelineData& a, const FKRHologramGuidelineData& b )
	{
		// Rounding to whole units keeps tiny differences between two machines from deciding.
		// Starts at (100.2, 0, 0) and (99.9, 50, 0) both get X = 100, so Y decides and the first
		// one wins.
		const FVector StartA = a.mGuidelineTransform.GetLocation().GridSnap( 1.0 );
		const FVector StartB = b.mGuidelineTransform.GetLocation().GridSnap( 1.0 );
		return std::tie( StartA.X, StartA.Y, StartA.Z ) < std::tie( StartB.X, StartB.Y, StartB.Z );
	}

	/** Returns the transform that stretches the guideline mesh from the line's start to the point beside the hologram's end of it. */
	FTransform GetGuidelineMeshTransform( const FKRHologramGuidelineData& guideline, const FVector& end, float width )
	{
		const FQuat Frame = guideline.mGuidelineTransform.GetRotation();
		FVector Start = guideline.mGuidelineTransform.GetLocation();
		// The start takes the height of the end, so that the mesh lies level at the hologram's
		// connection even if the other building stands higher or lower.
		Start.Z = end.Z;

		// The line follows the frame's axis that is within about 45 degrees of the way to the
		// hologram, and only the part of Delta along it counts. A Delta of (400, 30, 0) with
		// forward along X gives a line of (400, 0, 0), so the mesh is centred 200 from the start
		// and scaled by 4 along X.
		const FVector Delta = end - Start;
		const FVector Axis = FMath::Abs( Delta.GetSafeNormal() | Frame.GetForwardVector() ) > 0.707 ? Frame.GetForwardVector() : Frame.GetRightVector();
		const FVector Line = Axis * ( Delta | Axis );
		return FTransform(
			Line.GetSafeNormal().ToOrientationQuat(), Start + Line * 0.5, FVector( Line.Size() / GuidelineMeshSize, width / GuidelineMeshSize, 1.0 ) );
	}

	// Two-way ends and centre lines have no colour in the factory settings and take the player's
	// hologram colour, where a component of 0.5 becomes 64. Without user settings they are black.
	FColor GetGuidelineEndColour( EGuideLineConnectionType type )
	{
		if( type == EGuideLineConnectionType::GLCT_Output || type == EGuideLineConnectionType::GLCT_Input )
		{
			const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
			return type == EGuideLineConnectionType::GLCT_Output ? Settings.mGuidelineColorOutput : Settings.mGuidelineColorInput;
		}
		const UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings();
		const FVector Colour = UserSettings ? UserSettings->GetBuildHologramColour() * 128.0 : FVector::ZeroVector;
		return FColor( uint8( int32( Colour.X ) ), uint8( int32( Colour.Y ) ), uint8( int32( Colour.Z ) ) );
	}

	// The start type decides the flow if it is an input or an output; otherwise the end type does.
	// A two-way start with an input at the hologram flows towards it, while two two-way ends give
	// 0.
	void SetGuidelineColours( UInstancedStaticMeshComponent& mesh, int32 instance, const FKRHologramGuidelineData& guideline )
	{
		const FColor Start = GetGuidelineEndColour( guideline.mStartConnectionType );
		const FColor End = GetGuidelineEndColour( guideline.mEndConnectionType );
		const bool FlowsToHologram = guideline.mStartConnectionType == EGuideLineConnectionType::GLCT_Output
			|| ( guideline.mStartConnectionType != EGuideLineConnectionType::GLCT_Input
				&& guideline.mEndConnectionType == EGuideLineConnectionType::GLCT_Input );

		// The position of each value is its custom data index, so the order has to match what the
		// guideline material reads. Colours go in as 0 to 255, not as 0 to 1.
		const uint8 Values[ NumGuidelineCustomFloats ] = { Start.R, Start.G, Start.B, End.R, End.G, End.B, FlowsToHologram };
		for( int32 Index = 0; Index < NumGuidelineCustomFloats; ++Index )
		{
			mesh.SetCustomDataValue( instance, Index, Values[ Index ] );
		}
	}
}

// --- Gathering ---

/** One search for guidelines. It only reads, so that any number of workers can share it. */
struct AKRBuildableHologram::FGuidelineSearch
{
	// Centre lines are a fallback: an actor gives one only if none of its connections gave a line.
	// The height is compared with the searched location, which need not be where the hologram
	// stands now.
	void AddLinesOf( AActor& actor, TArray<FKRHologramGuidelineData>& out_lines ) const
	{
		if( FMath::Abs( actor.GetActorLocation().Z - Location.Z ) >= MaxGuidelineHeightDifference )
		{
			return;
		}

		// The path ends at the actor itself, and for a blueprint proxy inside the group of its
		// buildings, so none of these may count as an obstacle.
		TArray<AActor*> IgnoredActors = { &actor };
		if( const AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( &actor ) )
		{
			for( AKRBuildable* const Member : Proxy->GetBuildables() )
			{
				if( IsValid( Member ) )
				{
					IgnoredActors.AddUnique( Member );
				}
			}
		}

		// The array may already hold lines of other actors in the same chunk, so only growth shows
		// that this one gave a connection line.
		const int32 NumBefore = out_lines.Num();
		AddConnectionLines( actor, OwnPorts, EGuideLineType::GLT_ConveyorBelt, IgnoredActors, out_lines );
		AddConnectionLines( actor, OwnPipeConnectors, EGuideLineType::GLT_Pipe, IgnoredActors, out_lines );
		if( out_lines.Num() == NumBefore && HasCentreLine( actor, IgnoredActors ) )
		{
			// The hologram itself is the end object. All centre lines therefore share one key in
			// UpdateGuidelineVisuals, which draws just the nearest of them.
			out_lines.Add( { &actor, const_cast<AKRBuildableHologram*>( &Hologram ), actor.GetActorTransform() } );
		}
	}

	// Tests every free connection of the actor against every own connection of the same class, so
	// one own connection can get several lines here. Connections that are already joined to
	// something give none.
	template<class T>
	void AddConnectionLines( const AActor& actor, const TArray<T*>& ownConnections, EGuideLineType type, const TArray<AActor*>& ignoredActors,
		TArray<FKRHologramGuidelineData>& out_lines ) const
	{
		if( ownConnections.IsEmpty() )
		{
			return;
		}
		for( T* const Other : TInlineComponentArray<T*>( &actor ) )
		{
			for( T* const Own : ownConnections )
			{
				if( IsValid( Own ) && !Other->IsConnected() && LinesUp( *Own, *Other, ignoredActors ) )
				{
					out_lines.Add( { Other, Own, Other->GetComponentTransform(), GetOffsetOf( *Own ), type, GetGuidelineConnectionType( Other ),
						GetGuidelineConnectionType( Own ) } );
				}
			}
		}
	}

	bool LinesUp( const UKRConnectionComponent& own, const UKRConnectionComponent& other, const TArray<AActor*>& ignoredActors ) const
	{
		// The connection is judged as if it lay beside the hologram's origin: only its sideways offset counts.
		const FVector Offset = GetOffsetOf( own );
		const FVector Side = other.GetRightVector();
		// Added to the connection's position, this puts it at the searched location plus its
		// sideways offset. If the hologram stands at that location, an offset of (200, 50, 0) with
		// Side (0, 1, 0) gives (-200, 0, 0), so the connection is judged at (0, 50, 0) from the
		// origin.
		const FVector ProbeOffset = Location - Hologram.GetActorLocation() + Side * ( Offset | Side ) - Offset;

		const float Tolerance = GetToleranceAt( FVector::Dist( other.GetComponentLocation(), own.GetComponentLocation() + ProbeOffset ) );
		// The alignment test comes first, so that the world is traced only for pairs that passed
		// it.
		return Hologram.AreConnectionsAlignedForGuidelines( &own, &other, ProbeOffset, Tolerance, AngleThreshold )
			&& Hologram.IsClearPathForGuidelines( own.GetComponentLocation(), other.GetComponentLocation(), ignoredActors );
	}

	bool HasCentreLine( const AActor& actor, const TArray<AActor*>& ignoredActors ) const
	{
		const AKRBuildable* const Building = Cast<AKRBuildable>( &actor );
		if( Building ? !Building->ShouldShowCenterGuidelinesForHologram( &Hologram ) : !actor.IsA<AKRBlueprintProxy>() )
		{
			return false;
		}

		// Delta's part along one axis is the distance from the other, so the smaller part tells
		// how far the location lies off the nearer centre line. For an unrotated building and a
		// Delta of (500, 30, 0) that is 30.
		const FVector Delta = Location - actor.GetActorLocation();
		const double Aside = FMath::Min( FMath::Abs( Delta | actor.GetActorForwardVector() ), FMath::Abs( Delta | actor.GetActorRightVector() ) );
		const FVector Lift = FVector::UpVector * CentreLineTraceHeight;
		return static_cast<float>( Aside ) <= GetToleranceAt( Delta.Size() )
			&& Hologram.IsClearPathForGuidelines( Location + Lift, actor.GetActorLocation() + Lift, ignoredActors );
	}

	FVector GetOffsetOf( const UKRConnectionComponent& own ) const { return Hologram.GetActorQuat().RotateVector( own.GetRelativeLocation() ); }

	// Without a curve the fixed threshold holds at any distance. With one, the threshold is merely
	// the value that Eval returns if the curve has no keys.
	float GetToleranceAt( double distance ) const
	{
		return Curve ? Curve->GetRichCurveConst()->Eval( static_cast<float>( distance ), DistanceThreshold ) : DistanceThreshold;
	}

	// GatherNearbyGuidelines fills these members by position. Swapping the two float thresholds
	// here would still compile and would exchange their meaning.
	const AKRBuildableHologram& Hologram;
	FVector Location;
	float DistanceThreshold;
	float AngleThreshold;
	const FRuntimeFloatCurve* Curve;
	TArray<UKRFactoryConnectionComponent*> OwnPorts;
	TArray<UKRPipeConnectionComponent*> OwnPipeConnectors;
};

// Appends to out_guidelines without emptying it. The lines come in the order of the candidates,
// whichever worker finishes first.
void AKRBuildableHologram::GatherNearbyGuidelines( const FVector& location, TArray<FKRHologramGuidelineData>& out_guidelines, float distanceThreshold,
	float angleThreshold, const FRuntimeFloatCurve* distanceThresholdCurve ) const
{
	const bool IsBlueprint = IsA<AKRBlueprintHologram>();
	TArray<AActor*> Candidates;
	for( AKRBuildable* const Building : mNearbyBuildables )
	{
		if( ShouldActorBeConsideredForGuidelines( Building ) )
		{
			Candidates.Add( Building );
		}
		// A blueprint hologram also lines up with whole placed blueprints. Many buildings share
		// one proxy, hence AddUnique, and the proxy is taken even if the building itself was
		// turned down above.
		if( IsBlueprint && IsValid( Building ) && IsValid( Building->GetBlueprintProxy() ) )
		{
			Candidates.AddUnique( Building->GetBlueprintProxy() );
		}
	}
	if( Candidates.IsEmpty() )
	{
		return;
	}

	// The hologram's own connections are collected once, before the workers start, and are then
	// only read.
	const FGuidelineSearch Search{ *this, location, distanceThreshold, angleThreshold, distanceThresholdCurve, GetRelevantFactoryConnectionsForGuidelines(),
		GetRelevantPipeConnectionsForGuidelines() };
	// Rounding up makes sure that the chunks cover all candidates. With 20 of them the size is 3:
	// chunks 0 to 5 take 18, chunk 6 takes the last two, and chunk 7 starts at 21 and does
	// nothing.
	const int32 ChunkSize = FMath::DivideAndRoundUp( Candidates.Num(), NumGuidelineChunks );
	TArray<FKRHologramGuidelineData> LinesOfChunk[ NumGuidelineChunks ];
	// Each task writes to its own array, so no lock is needed. ParallelFor returns after all tasks
	// are done, which keeps the captured references valid.
	ParallelFor( NumGuidelineChunks,
		[ & ]( int32 chunk )
		{
			for( int32 Index = chunk * ChunkSize; Index < FMath::Min( ( chunk + 1 ) * ChunkSize, Candidates.Num() ); ++Index )
			{
				Search.AddLinesOf( *Candidates[ Index ], LinesOfChunk[ chunk ] );
			}
		} );

	for( const TArray<FKRHologramGuidelineData>& Lines : LinesOfChunk )
	{
		out_guidelines.Append( Lines );
	}
}

// A cheap filter before the search: it asks whether the actor could give a line at all, not
// whether anything lines up. The building under the hologram and other holograms are left out.
bool AKRBuildableHologram::ShouldActorBeConsideredForGuidelines( AActor* actor ) const
{
	if( !IsValid( actor ) || actor == mSnappedBuilding || actor->IsA<AKRHologram>() )
	{
		return false;
	}
	if( const AKRBuildable* const Building = Cast<AKRBuildable>( actor ) )
	{
		if( Building->GetBlueprintDesigner() != mBlueprintDesigner )
		{
			return false;
		}
		if( Building->ShouldShowCenterGuidelinesForHologram( this ) )
		{
			return true;
		}
	}
	return ( actor->FindComponentByClass<UKRFactoryConnectionComponent>() && !GetRelevantFactoryConnectionsForGuidelines().IsEmpty() )
		|| ( actor->FindComponentByClass<UKRPipeConnectionComponent>() && !GetRelevantPipeConnectionsForGuidelines().IsEmpty() );
}

bool AKRBuildableHologram::AreConnectionsAlignedForGuidelines( const UKRConnectionComponent* ownConnection, const UKRConnectionComponent* otherConnection,
	const FVector& offset, float distanceThreshold, float angleThreshold ) const
{
	const EGuideLineConnectionType OwnType = GetGuidelineConnectionType( ownConnection );
	// A pipe and a factory port are not the same kind, so the other side's two-way type counts
	// only within one kind.
	const bool IsSameKind = OwnType != EGuideLineConnectionType::GLCT_None
		&& ownConnection->IsA<UKRFactoryConnectionComponent>() == otherConnection->IsA<UKRFactoryConnectionComponent>();
	const bool IsOwnTwoWay = OwnType == EGuideLineConnectionType::GLCT_Any;
	const bool IsPairTwoWay = IsOwnTwoWay || ( IsSameKind && GetGuidelineConnectionType( otherConnection ) == EGuideLineConnectionType::GLCT_Any );

	// The angle is zero when the two face each other.
	const FVector Forward = ownConnection->GetForwardVector().GetSafeNormal2D();
	const float Angle = FHologramHelpers::GetAngleBetween( Forward, -otherConnection->GetForwardVector().GetSafeNormal2D() );
	// With a threshold of 10 degrees, 0 to 10 passes for any pair. From 170 up, where both point
	// the same way, a pair passes only if one side is two-way.
	if( Angle > angleThreshold && ( !IsPairTwoWay || Angle < 180.f - angleThreshold ) )
	{
		return false;
	}

	const FVector ToOther = otherConnection->GetComponentLocation() - ( ownConnection->GetComponentLocation() + offset );
	// A one-way connection needs the other one in front of it, while a two-way one may also have
	// it behind. Height plays no part in the forward test, since Forward is flat.
	return ( IsOwnTwoWay || ( Forward | ToOther ) >= 0.0 ) && FMath::Abs( ToOther | ownConnection->GetRightVector() ) <= distanceThreshold;
}

bool AKRBuildableHologram::IsClearPathForGuidelines( const FVector& start, const FVector& end, const TArray<AActor*>& ignoredActors ) const
{
	FCollisionQueryParams Params;
	Params.AddIgnoredActors( ignoredActors );
	TArray<FHitResult> Hits;
	GetWorld()->LineTraceMultiByChannel( Hits, start, end, KRCollisionChannel::BuildGun, Params, FCollisionResponseParams( ECR_Block ) );

	// Only a building can block the path, and it decides so for this hologram itself. A hit on
	// anything else leaves the path clear.
	return !Hits.ContainsByPredicate(
		[ & ]( const FHitResult& hit )
		{
			// The query cannot ignore a building that collides through abstract instances.
			AKRBuildable* const Building = Cast<AKRBuildable>( FHologramHelpers::GetHitActor( hit ) );
			return IsValid( Building ) && !ignoredActors.Contains( Building ) && Building->ShouldBlockGuidelinePathForHologram( this );
		} );
}

// --- Snapping ---

FKRHologramGuidelineSnapResult AKRBuildableHologram::SnapLocationToGuidelines( const FVector& location ) const
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	TArray<FKRHologramGuidelineData> Guidelines;
	// The curve alone sets the tolerance here; the 0 would apply only if it had no keys.
	GatherNearbyGuidelines( location, Guidelines, 0.f, Settings.mGuidelineConnectionAngleThreshold, &Settings.mGuidelineSnappingDistanceThresholdCurve );

	FKRHologramGuidelineSnapResult Best;
	float BestScore = MAX_flt;
	for( const FKRHologramGuidelineData& Guideline : Guidelines )
	{
		const FVector Snapped = ProjectOntoGuideline( Guideline, location );
		// Adds the squared distance to the line's start and the squared move that snapping needs,
		// so near buildings win over small moves. A start 400 away with a move of 10 scores 160100
		// and loses to a start 300 away with a move of 30, which scores 90900.
		const float Score = static_cast<float>( FVector::DistSquared( location, Guideline.mGuidelineTransform.GetLocation() ) )
			+ static_cast<float>( FVector::DistSquared( location, Snapped ) );
		if( Score < BestScore || ( Score == BestScore && StartsBefore( Guideline, Best.mGuideline ) ) )
		{
			Best = { Guideline, Snapped, true };
			BestScore = Score;
		}
	}
	return Best;
}

void AKRBuildableHologram::SnapHologramToGuidelines()
{
	// The result is stored before the rotation is worked out, because GetRotationStep reads its
	// mIsValid and then turns in steps of 90 degrees around the line's direction.
	mGuidelineSnapResult = SnapLocationToGuidelines( GetActorLocation() );
	if( !mGuidelineSnapResult.mIsValid )
	{
		return;
	}

	const FVector LineDirection = mGuidelineSnapResult.mGuideline.mGuidelineTransform.GetRotation().GetForwardVector();
	FRotator Rotation = GetScrollRotationAround( FHologramHelpers::GetSignedAngleFromWorldForward( LineDirection ) );
	FVector Location = mGuidelineSnapResult.mSnappedLocation;
	if( mSnappedBuilding )
	{
		// On a building the floor has the last word: the location goes to its grid and top, and
		// the rotation is replaced by one around the floor's heading.
		SnapToFloor( mSnappedBuilding, Location, Rotation );
	}
	else
	{
		// The hologram hovers already, and AdjustForGround raises it again.
		Location.Z -= GetHologramHoverHeight();
	}
	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
}

// --- Drawing ---

void AKRBuildableHologram::CreateGuidelineMeshComponent()
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	// It is not attached, so it stays at the world's origin and its instances are in world space.
	UInstancedStaticMeshComponent* const Mesh = NewObject<UInstancedStaticMeshComponent>( this, TEXT( "GuidelineMeshes" ) );
	Mesh->SetMobility( EComponentMobility::Movable );
	Mesh->SetStaticMesh( Settings.mBuildGuideMesh );
	for( int32 Slot = 0; Slot < Mesh->GetNumMaterials(); ++Slot )
	{
		Mesh->SetMaterial( Slot, Settings.mBuildGuideMaterial );
	}
	Mesh->SetCastShadow( false );
	Mesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	// The instances need room for these values before SetGuidelineColours can write them.
	Mesh->SetNumCustomDataFloats( NumGuidelineCustomFloats );
	FHologramHelpers::DrawOnTop( *Mesh );
	Mesh->RegisterComponent();
	mInstancedGuidelineMeshComponent = Mesh;
}

void AKRBuildableHologram::ShowNearbyGuidelines()
{
	// If guidelines are off or the hologram is hidden, this stays empty, and the update below then
	// removes the lines drawn before.
	TArray<FKRHologramGuidelineData> Guidelines;
	if( !IsHidden() && !mDisableGuidelines )
	{
		const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
		GatherNearbyGuidelines( GetActorLocation(), Guidelines, Settings.mGuidelineDisplayDistanceThreshold, Settings.mGuidelineConnectionAngleThreshold );

		// The line that the hologram has snapped to is shown too, unless one from the same place is.
		const FKRHologramGuidelineData& Snapped = mGuidelineSnapResult.mGuideline;
		// A connection line matches by its start connection. A snapped centre line starts at the
		// whole building, so a line from a component owned by that building counts as the same
		// place.
		const auto HasSameStart = [ &Snapped ]( const FKRHologramGuidelineData& line )
		{
			return line.mGuidelineStartObject == Snapped.mGuidelineStartObject
				|| ( Snapped.mGuidelineType == EGuideLineType::GLT_Default && line.mGuidelineStartObject->GetOuter() == Snapped.mGuidelineStartObject );
		};
		if( mGuidelineSnapResult.mIsValid && !Guidelines.ContainsByPredicate( HasSameStart ) )
		{
			Guidelines.Add( Snapped );
		}
	}
	UpdateGuidelineVisuals( Guidelines );
}

void AKRBuildableHologram::UpdateGuidelineVisuals( const TArray<FKRHologramGuidelineData>& guidelines )
{
	ClearGuidelineVisuals();

	const auto GetEnd = [ this ]( const FKRHologramGuidelineData& line ) { return GetActorLocation() + line.mConnectionOffset; };
	const auto GetLengthSquared = [ &GetEnd ]( const FKRHologramGuidelineData& line )
	{ return static_cast<float>( FVector::DistSquared( GetEnd( line ), line.mGuidelineTransform.GetLocation() ) ); };

	// The map points into the guidelines array and is valid only during this call. It keeps the
	// shortest line for each end object, so each own connection shows at most one; of equally long
	// lines the first stays.
	TMap<const UObject*, const FKRHologramGuidelineData*> NearestByEnd;
	for( const FKRHologramGuidelineData& Line : guidelines )
	{
		const FKRHologramGuidelineData*& Nearest = NearestByEnd.FindOrAdd( Line.mGuidelineEndObject.Get() );
		if( !Nearest || GetLengthSquared( Line ) < GetLengthSquared( *Nearest ) )
		{
			Nearest = &Line;
		}
	}

	UInstancedStaticMeshComponent& Mesh = *mInstancedGuidelineMeshComponent;
	for( const auto& Nearest : NearestByEnd )
	{
		const FKRHologramGuidelineData& Line = *Nearest.Value;
		SetGuidelineColours( Mesh, Mesh.AddInstance( GetGuidelineMeshTransform( Line, GetEnd( Line ), UKRFactorySettings::Get()->mBuildGuideWidth ) ), Line );
	}
	Mesh.SetVisibility( !guidelines.IsEmpty(), true );
}

void AKRBuildableHologram::ClearGuidelineVisuals() { mInstancedGuidelineMeshComponent->ClearInstances(); }
