/*
 * Works out on the server how much radiation each receiver gets from the emitters around it.
 * Emitters are grouped in mSources by the object they belong to, and are changed either at once
 * through SetEmitter or through a queue that the next tick empties. The tick then moves the
 * emitters along with their roots, gathers the actors that can receive radiation right now, sums
 * up what reaches them and passes the result on through the radiation interface. The mAffected
 * arrays carry the data from one step to the next and remain filled afterwards for the debug
 * display.
 */
#include "World/KRRadioactivitySubsystem.h"

#include "Components/SceneComponent.h"
#include "DisplayDebugHelpers.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "KRGameState.h"
#include "World/KRRadiationInterface.h"
#include "World/KRRadiationSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRadioactivitySubsystem )

AKRRadioactivitySubsystem::AKRRadioactivitySubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
}

void AKRRadioactivitySubsystem::PostActorCreated()
{
	Super::PostActorCreated();

	// At no distance, the intensity would be infinite.
	constexpr float SmallestDistance = 0.01f;
	const UKRRadiationSettings& Settings = *GetDefault<UKRRadiationSettings>();
	mMinDistanceToSource = FMath::Max( Settings.mMinDistanceToSource, SmallestDistance );
	mMinRadiationThreshold = Settings.mMinRadiationThreshold;
	mRadiationFalloffByDistance = FMath::Max( Settings.mRadiationFalloffByDistance, 0.f );
	mRadiationDamageType = Settings.mRadiationDamageType;
	mMaxIntensity = Settings.mMaxIntensity;
}

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mRadioactivitySubsystem );
}

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRadioactivitySubsystem );
}

void AKRRadioactivitySubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	// The handler covers actors that spawn from now on. Pawns that are already there are passed to
	// the same function below, and AddUnique there keeps an actor from being listed twice.
	mActorSpawnedHandle = GetWorld()->AddOnActorSpawnedHandler( FOnActorSpawned::FDelegate::CreateUObject( this, &AKRRadioactivitySubsystem::OnActorSpawned ) );
	mPotentiallyAffectedActors.Reserve( 32 );
	for( TActorIterator<APawn> It( GetWorld() ); It; ++It )
	{
		OnActorSpawned( *It );
	}
}

void AKRRadioactivitySubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	GetWorld()->RemoveOnActorSpawnedHandler( mActorSpawnedHandle );
	Super::EndPlay( endPlayReason );
}

void AKRRadioactivitySubsystem::OnActorSpawned( AActor* spawnedActor )
{
	if( IsValid( spawnedActor ) && spawnedActor->GetClass()->ImplementsInterface( UKRRadiationInterface::StaticClass() ) )
	{
		spawnedActor->OnDestroyed.AddUniqueDynamic( this, &AKRRadioactivitySubsystem::OnActorDestroyed );
		mPotentiallyAffectedActors.AddUnique( spawnedActor );
	}
}

void AKRRadioactivitySubsystem::OnActorDestroyed( AActor* destroyedActor ) { mPotentiallyAffectedActors.RemoveSwap( destroyedActor ); }

// ---------------------------------------------------------------------------------------------------------------------
// Emitters

int32 AKRRadioactivitySubsystem::FindEmitter( const TArray<FRadioactiveEmitter>& emitters, int32 id )
{
	// INDEX_NONE stands for an emitter without an id and is never found. Two calls of SetEmitter
	// with it therefore leave two emitters, which go away only through ClearEmitters or with their
	// source, while a call with id 3 overwrites the emitter stored under 3.
	return id == INDEX_NONE ? INDEX_NONE : emitters.IndexOfByPredicate( [ id ]( const FRadioactiveEmitter& each ) { return each.ID == id; } );
}

FRadioactiveEmitter& AKRRadioactivitySubsystem::FindOrAddEmitter( TArray<FRadioactiveEmitter>& emitters, int32 id )
{
	const int32 Index = FindEmitter( emitters, id );
	return Index != INDEX_NONE ? emitters[ Index ] : emitters.Add_GetRef( FRadioactiveEmitter{ id } );
}

void AKRRadioactivitySubsystem::SetEmitter(
	UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id )
{
	// Having nothing of an item counts as a removal; QueueRemoveEmitter relies on this by sending
	// an amount of 0.
	if( amount == 0 || !itemClass )
	{
		RemoveEmitter( source, id );
		return;
	}
	StoreEmitter( source, attachRoot, location, UKRItemDescriptor::GetRadioactiveDecay( itemClass ), amount, id );
}

void AKRRadioactivitySubsystem::SetEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, float decay, int32 id )
{
	if( decay < mMinRadiationThreshold )
	{
		RemoveEmitter( source, id );
		return;
	}
	StoreEmitter( source, attachRoot, location, decay, 1, id );
}

void AKRRadioactivitySubsystem::SetEmitter_Blueprint( UObject* sourceObject, USceneComponent* attachRoot, FVector attachLocation, float decay )
{
	SetEmitter( sourceObject, attachRoot, attachLocation, decay, INDEX_NONE );
}

void AKRRadioactivitySubsystem::SetEmitterByID_Blueprint( UObject* sourceObject, USceneComponent* attachRoot, FVector attachLocation, float decay, int32 UID )
{
	SetEmitter( sourceObject, attachRoot, attachLocation, decay, UID );
}

void AKRRadioactivitySubsystem::StoreEmitter( UObject* source, USceneComponent* attachRoot, const FVector& location, float decay, int32 amount, int32 id )
{
	FRadioactiveSource& Source = mSources.FindOrAdd( source );
	// The source has one root for its emitters, so the root of the latest call replaces that of
	// earlier ones. If it is movable, UpdateSources places the older emitters relative to it as
	// well.
	Source.AttachRoot = attachRoot;
	FRadioactiveEmitter& Emitter = FindOrAddEmitter( Source.Emitters, id );
	Emitter.Decay = decay;
	Emitter.Amount = amount;
	Emitter.RelativeLocation = location;
	// Worked out here because UpdateSources refreshes it for movable roots only. With an
	// unrotated, unscaled root at (100, 0, 0), a location of (0, 50, 0) becomes (100, 50, 0);
	// without a root, the location is already a world position.
	Emitter.WorldLocation = attachRoot ? attachRoot->GetComponentTransform().TransformPosition( location ) : location;
}

void AKRRadioactivitySubsystem::RemoveEmitter( UObject* source, int32 id )
{
	FRadioactiveSource* const Source = mSources.Find( source );
	if( const int32 Index = Source ? FindEmitter( Source->Emitters, id ) : INDEX_NONE; Index != INDEX_NONE )
	{
		Source->Emitters.RemoveAt( Index );
	}
}

void AKRRadioactivitySubsystem::ClearEmitters( UObject* source )
{
	if( FRadioactiveSource* const Source = mSources.Find( source ) )
	{
		Source->Emitters.Reset();
	}
}

void AKRRadioactivitySubsystem::QueueSetEmitter(
	UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id )
{
	mPendingRequests.Enqueue( FRequest{ source, attachRoot, { FRequest::FItem{ location, itemClass.Get() } }, amount, id } );
}

// The items share one id. With INDEX_NONE each of them becomes an emitter of its own; with another
// id they write to the same emitter in turn, and the last item decides what remains.
void AKRRadioactivitySubsystem::QueueSetEmitters( UObject* source, USceneComponent* attachRoot, const TArray<FVector>& locations,
	const TArray<TSubclassOf<UKRItemDescriptor>>& itemClasses, int32 amount, int32 id )
{
	check( locations.Num() == itemClasses.Num() );
	FRequest Request{ source, attachRoot, {}, amount, id };
	Request.Items.Reserve( locations.Num() );
	for( int32 Index = 0; Index < locations.Num(); ++Index )
	{
		Request.Items.Add( FRequest::FItem{ locations[ Index ], itemClasses[ Index ].Get() } );
	}
	mPendingRequests.Enqueue( MoveTemp( Request ) );
}

// An amount of 0 makes SetEmitter remove the emitter when the request is carried out. Going
// through the queue keeps the removal in line behind earlier requests for the same id.
void AKRRadioactivitySubsystem::QueueRemoveEmitter( UObject* source, int32 id ) { QueueSetEmitter( source, nullptr, FVector::ZeroVector, nullptr, 0, id ); }

// ---------------------------------------------------------------------------------------------------------------------
// The tick

void AKRRadioactivitySubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( HasAuthority() )
	{
		// The order matters: requests come first so that their changes count in this tick,
		// UpdateSources drops dead objects before their emitters are summed, and the receivers
		// must be listed before SumExposures and ExposeReceivers, which read the lists by index.
		CarryOutRequests();
		UpdateSources();
		CollectReceivers();
		SumExposures();
		ExposeReceivers( deltaSeconds );
	}
}

void AKRRadioactivitySubsystem::CarryOutRequests()
{
	for( FRequest Request; mPendingRequests.Dequeue( Request ); )
	{
		// The object may have gone while the request waited. For the root, IsStale tells one that
		// is gone from one that was null from the start; the latter passes, and the location then
		// counts as a world position. Removals pass in both cases, as they need no location.
		UObject* const Source = Request.Source.Get();
		// A location that is relative to a root which is gone says nothing about the world.
		if( !Source || ( Request.Amount != 0 && Request.AttachRoot.IsStale() ) )
		{
			continue;
		}
		for( const FRequest::FItem& Item : Request.Items )
		{
			SetEmitter( Source, Request.AttachRoot.Get(), Item.Location, Item.ItemClass.Get(), Request.Amount, Request.ID );
		}
	}
}

void AKRRadioactivitySubsystem::UpdateSources()
{
	for( auto It = mSources.CreateIterator(); It; ++It )
	{
		if( !IsValid( It.Key() ) )
		{
			It.RemoveCurrent();
			continue;
		}
		FRadioactiveSource& Source = It.Value();
		// Other roots are taken to stay put, so their emitters keep the position from
		// StoreEmitter. If a root is gone, its emitters go on radiating from their last known
		// position.
		if( !Source.Emitters.IsEmpty() && IsValid( Source.AttachRoot ) && Source.AttachRoot->Mobility == EComponentMobility::Movable )
		{
			const FTransform& RootTransform = Source.AttachRoot->GetComponentTransform();
			for( FRadioactiveEmitter& Emitter : Source.Emitters )
			{
				Emitter.WorldLocation = RootTransform.TransformPosition( Emitter.RelativeLocation );
			}
		}
	}
}

void AKRRadioactivitySubsystem::CollectReceivers()
{
	// The four arrays run in parallel: the same index means the same receiver in each, so an entry
	// must be added to all of them together.
	mAffectedActors.Reset();
	mAffectedActorLocations.Reset();
	mAffectedActorIntensities.Reset();
	mAffectedActorDirections.Reset();
	// By index, because content answers CanReceiveRadiation and may spawn or destroy actors there.
	for( int32 Index = 0; Index < mPotentiallyAffectedActors.Num(); ++Index )
	{
		AActor* const Actor = mPotentiallyAffectedActors[ Index ];
		if( IsValid( Actor ) && IKRRadiationInterface::Execute_CanReceiveRadiation( Actor ) )
		{
			mAffectedActors.Add( Actor );
			mAffectedActorLocations.Add( Actor->GetActorLocation() );
			mAffectedActorIntensities.Add( 0.f );
			mAffectedActorDirections.Add( FVector::ZeroVector );
		}
	}
}

void AKRRadioactivitySubsystem::SumExposures()
{
	constexpr float UnitsPerMetre = 100.f;
	const int32 NumReceivers = mAffectedActors.Num();
	if( NumReceivers == 0 )
	{
		return;
	}

	// The receivers are the inner loop, so the scattered sources are read only once. That loop is hot enough to go without range checks.
	const FVector* const Locations = mAffectedActorLocations.GetData();
	float* const Intensities = mAffectedActorIntensities.GetData();
	FVector* const Directions = mAffectedActorDirections.GetData();
	for( const auto& Source : mSources )
	{
		for( const FRadioactiveEmitter& Emitter : Source.Value.Emitters )
		{
			for( int32 Receiver = 0; Receiver < NumReceivers; ++Receiver )
			{
				const FVector ToEmitter = Emitter.WorldLocation - Locations[ Receiver ];
				// 500 units are 5 metres. A receiver right at the emitter gets
				// mMinDistanceToSource, which PostActorCreated keeps at 0.01 or more.
				const float Distance = FMath::Max( static_cast<float>( ToEmitter.Size() ) / UnitsPerMetre, mMinDistanceToSource );
				const float Intensity = FMath::Max( calculateIntensity( Emitter.Amount, Emitter.Decay, Distance, mRadiationFalloffByDistance ), 0.f );
				// The offset is not normalised, so distance weighs in the direction too. An
				// emitter 200 units away along X with intensity 0.5 and one 100 units away along Y
				// with 0.25 add up to (100, 25, 0), with a total intensity of 0.75.
				Directions[ Receiver ] += ToEmitter * Intensity;
				Intensities[ Receiver ] += Intensity;
			}
		}
	}
}

void AKRRadioactivitySubsystem::ExposeReceivers( float deltaSeconds )
{
	for( int32 Receiver = 0; Receiver < mAffectedActors.Num(); ++Receiver )
	{
		const double Intensity = mAffectedActorIntensities[ Receiver ];
		// The death of one receiver may have destroyed another.
		if( Intensity > mMinRadiationThreshold && IsValid( mAffectedActors[ Receiver ] ) )
		{
			// The receiver gets a share of mMaxIntensity: with a maximum of 120, an intensity of
			// 30 gives 0.25, and 300 gives 2.5, which is clamped to 1. A maximum near 0 cannot be
			// a divisor, so reaching it counts as full exposure.
			const double Amount = FMath::Abs( mMaxIntensity ) > UE_SMALL_NUMBER ? Intensity / mMaxIntensity : Intensity >= mMaxIntensity ? 1.0 : 0.0;
			IKRRadiationInterface::Execute_ReceiveRadiation( mAffectedActors[ Receiver ], static_cast<float>( FMath::Clamp( Amount, 0.0, 1.0 ) ), deltaSeconds,
				mAffectedActorDirections[ Receiver ], mRadiationDamageType );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void AKRRadioactivitySubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	canvas->DisplayDebugManager.SetDrawColor( FColor::White );
	if( debugDisplay.IsDisplayOn( TEXT( "Radiation" ) ) )
	{
		DisplaySourcesAndExposures( canvas->DisplayDebugManager );
	}
	if( debugDisplay.IsDisplayOn( TEXT( "RadiationSpheres" ) ) && !IsNetMode( NM_DedicatedServer ) )
	{
		DrawEmitters();
	}
}

void AKRRadioactivitySubsystem::DisplaySourcesAndExposures( FDisplayDebugManager& display ) const
{
	constexpr float Indent = 8.f;
	const auto DrawHeading = [ &display ]( const FString& text, float indent )
	{
		display.DrawString( text, indent );
		display.ShiftYDrawPosition( 10.f );
	};
	using FLine = TPair<double, FString>;
	const auto DrawLargestFirst = [ &display ]( TArray<FLine>& lines )
	{
		lines.StableSort( []( const FLine& a, const FLine& b ) { return a.Key > b.Key; } );
		for( const FLine& Line : lines )
		{
			display.DrawString( Line.Value, 2.f * Indent );
		}
	};

	TArray<FLine> Sources;
	int32 NumEmitters = 0;
	for( const auto& Source : mSources )
	{
		const int32 Num = Source.Value.Emitters.Num();
		NumEmitters += Num;
		Sources.Emplace( Num, FString::Printf( TEXT( "%i @ %s" ), Num, *GetNameSafe( Source.Key ) ) );
	}
	TArray<FLine> Exposures;
	for( int32 Receiver = 0; Receiver < mAffectedActors.Num(); ++Receiver )
	{
		// The same threshold as in ExposeReceivers, applied to the lists left by the last tick; on
		// clients the lists are empty, because only the server fills them.
		if( const float Intensity = mAffectedActorIntensities[ Receiver ]; Intensity > mMinRadiationThreshold )
		{
			Exposures.Emplace( Intensity, FString::Printf( TEXT( "%0.5f @ %s" ), Intensity, *GetNameSafe( mAffectedActors[ Receiver ] ) ) );
		}
	}

	DrawHeading( GetName(), 0.f );
	DrawHeading( FString::Printf( TEXT( "Radioactive Sources: %i" ), mSources.Num() ), Indent );
	DrawHeading( FString::Printf( TEXT( "Radioactive Emitters: %d" ), NumEmitters ), Indent );
	DrawLargestFirst( Sources );
	DrawHeading( TEXT( "Exposure Levels:" ), Indent );
	DrawLargestFirst( Exposures );
}

void AKRRadioactivitySubsystem::DrawEmitters() const
{
	const TArray<FColor> Palette = { FColor::Red, FColor::Green, FColor::Blue, FColor::Orange, FColor::Turquoise, FColor::Cyan, FColor::Magenta, FColor::Yellow,
		FColor::Purple };
	int32 SourceIndex = 0;
	for( const auto& Source : mSources )
	{
		// With nine colours, the tenth source has index 9, and 9 % 9 = 0 starts again at red.
		const FColor Color = Palette[ SourceIndex++ % Palette.Num() ];
		for( const FRadioactiveEmitter& Emitter : Source.Value.Emitters )
		{
			DrawDebugSphere( GetWorld(), Emitter.WorldLocation, 50.f, 8, Color );
		}
	}
}
