/*
 * Plays the build effect for a batch of buildables: it throws the items of their cost, lets
 * proxies appear and glow, then shows the lightweight instances and reports the end. The batch is
 * collected after the spawn, until Start builds the visuals and turns on the tick. Tick drives two
 * progress values, one for generic proxies and one for splines, from 0 through 1, where the
 * proxies have appeared, to 2, where the stage is over. When both are there, the effect ends;
 * EndPlay makes up for this if the actor goes earlier.
 */
#include "Factory/KRBuildEffectActor.h"

#include "Buildables/KRBuildableBeam.h"
#include "Components/SplineComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectParameters.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Pipes/KRPipeBuilderTrail.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KROutlineColor.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildEffectActor )

static TAutoConsoleVariable<int32> CVarBuildEffectDebug(
	TEXT( "qvt.buildeffect.debug" ), 0, TEXT( "Reserved for drawing the targets of the items that a build effect throws." ), ECVF_Cheat );

namespace BuildEffect
{
	/** The seconds from the spawn to the start, and from the end to the destruction. */
	static constexpr float StartDelay = 0.1f;
	static constexpr float LifeSpanAfterEnd = 0.1f;

	/** The progress at which the proxies of a stage have appeared, and at which the stage is over. */
	static constexpr float Materialized = 1.f;
	static constexpr float StageEnd = 2.f;
	/** The generic progress only approaches its target, so it counts as being at 0 or 1 within this distance. */
	static constexpr float ProgressTolerance = 0.01f;
	static constexpr float ProgressFollowRate = 20.f;
	/** Up to this progress, the segments are still told how much of them is revealed. */
	static constexpr float SplineRevealOverrun = 1.1f;

	/** About this many items are thrown for a large cost. */
	static constexpr float ThrowBudget = 200.f;
}

AKRBuildEffectActor::AKRBuildEffectActor()
{
	PrimaryActorTick.bCanEverTick = true;
	// Ticking waits for Start, because before that there are no proxies, bounds or throw queue to
	// work with.
	PrimaryActorTick.bStartWithTickEnabled = false;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	RootComponent->SetMobility( EComponentMobility::Static );

	mSlicePlane = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Slice plane" ) );
	mSlicePlane->SetMobility( EComponentMobility::Movable );
	mSlicePlane->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mSlicePlane->SetupAttachment( RootComponent );
}

void AKRBuildEffectActor::BeginPlay()
{
	Super::BeginPlay();
	mSpawnFrame = GFrameCounter;

	FTimerHandle StartTimer;
	// Start reads the costs, bounds and splines once, so the batch should be complete when this
	// delay ends.
	GetWorldTimerManager().SetTimer( StartTimer, this, &AKRBuildEffectActor::Start, BuildEffect::StartDelay );

	static const IConsoleVariable* const DistanceFieldShadowing = IConsoleManager::Get().FindConsoleVariable( TEXT( "r.DistanceFieldShadowing" ) );
	// A missing console variable counts as switched on. The variable is looked up once for all
	// actors, but its value is read for each new one.
	mUseSlicePlane = !DistanceFieldShadowing || DistanceFieldShadowing->GetInt() >= 1;
}

void AKRBuildEffectActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );

	if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
	{
		Lightweights->RemoveBuildEffectForRuntimeData( this );
	}
	// When the actor is destroyed early, as by Stop, the lightweight instances must still be shown
	// and the listeners told. After a normal end, Tick has done both already, and when the game
	// quits or the world goes, neither is needed.
	if( !mHasEnded && endPlayReason != EEndPlayReason::Quit && !GetWorld()->bIsTearingDown )
	{
		ShowLightweightInstances();
		BroadcastEnd();
	}
}

void AKRBuildEffectActor::Stop() { Destroy(); }

// --- The batch ---

void AKRBuildEffectActor::AddBuildable( AKRBuildable* buildable )
{
	mBuildables.Add( buildable );
	++mNumBuildables;
	SetRecipe( buildable->GetBuiltWithRecipe(), buildable );
}

void AKRBuildEffectActor::AddAbstractDataEntry( TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& runtimeData,
	UAbstractInstanceDataObject* abstractInstanceData, int32 runtimeIndex )
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	if( !Lightweights )
	{
		return;
	}

	FBuildEffectLightweightEntry& Entry = mLightweightEntries.AddDefaulted_GetRef();
	Entry.BuildableClass = buildableClass;
	Entry.RuntimeData = runtimeData;
	Entry.AbstractInstanceData = abstractInstanceData;
	Entry.RuntimeIndex = runtimeIndex;

	// The registration lasts until EndPlay takes it back, so the subsystem does not keep an actor
	// that is gone.
	Lightweights->AddBuildEffectForRuntimeData( this, buildableClass, runtimeIndex );
	SetRecipe( runtimeData.BuiltWithRecipe, nullptr );
	++mNumBuildables;
}

void AKRBuildEffectActor::RemoveAbstractDataEntry( TSubclassOf<AKRBuildable> buildableClass, int32 runtimeIndex )
{
	const FLightweightBuildableKey Key{ buildableClass, runtimeIndex };
	if( mLightweightEntries.RemoveAll( [ &Key ]( const FBuildEffectLightweightEntry& entry ) { return entry.GetKey() == Key; } ) == 0 )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed To Find lightweight for removal from BuildEffectActor!" ) );
		return;
	}
	// An entry removed before Start has no proxies yet, so finding none is not an error.
	if( FProxyList Proxies; mComponentsByLightweightEntry.RemoveAndCopyValue( Key, Proxies ) )
	{
		DestroyProxies( Proxies );
	}
}

void AKRBuildEffectActor::SetRecipe( TSubclassOf<UKRRecipe> recipe, AKRBuildable* buildable )
{
	if( !IsValid( recipe.Get() ) )
	{
		return;
	}

	const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( buildable );
	// A beam costs its recipe once for each started default length: a length of 1000 with a
	// default of 400 gives 2.5, rounded up to 3. Other buildables, and lightweight entries, which
	// pass null, count once.
	const int32 Multiplier = Beam && Beam->GetDefaultLength() > 0.f ? FMath::Max( FMath::CeilToInt( Beam->GetLength() / Beam->GetDefaultLength() ), 1 ) : 1;
	for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( recipe ) )
	{
		// Amounts are summed by item class, so two members that each need 5 of an item make one
		// entry of 10. SetupThrowQueue relies on this when it shares out the throws.
		FItemAmount* const Known = mCost.FindByPredicate( [ &Ingredient ]( const FItemAmount& cost ) { return cost.ItemClass == Ingredient.ItemClass; } );
		FItemAmount& Sum = Known ? *Known : mCost.Emplace_GetRef( Ingredient.ItemClass, 0 );
		Sum.Amount += Ingredient.Amount * Multiplier;
	}
}

FBuildEffectEnded& AKRBuildEffectActor::GetBind( UClass* buildableClass )
{
	const auto IsBaseOfBuildable = [ buildableClass ]( const TSubclassOf<AActor>& splineClass )
	{ return splineClass && splineClass->IsChildOf<AKRBuildable>() && buildableClass && buildableClass->IsChildOf( splineClass ); };
	// Returns the delegate itself for the caller to bind to. This has to happen before the end,
	// since each delegate is broadcast only once.
	return mSplineClasses.ContainsByPredicate( IsBaseOfBuildable ) ? mOnSplineBuildEffectEnded : mOnGenericBuildEffectEnded;
}

void AKRBuildEffectActor::SetDismantle( bool dismantle )
{
	mIsDismantleMode = dismantle;
	for( const TArray<TObjectPtr<UMeshComponent>>* const Proxies : { &mMeshComponents, &mSplineBuildableComponents } )
	{
		for( UMeshComponent* const Proxy : *Proxies )
		{
			if( IsValid( Proxy ) )
			{
				// The custom depth switch decides whether the outline can be drawn, so the stencil
				// value may stay set when dismantle mode is turned off.
				Proxy->SetRenderCustomDepth( dismantle );
				Proxy->SetCustomDepthStencilValue( static_cast<int32>( EOutlineColor::OC_DISMANTLE ) );
			}
		}
	}
}

bool AKRBuildEffectActor::IsRemoved( const AKRBuildable& buildable )
{
	// A buildable counts as removed as soon as it is dismantled or dissolving, even while its
	// actor still exists, so its proxies do not outlast it on screen.
	return !IsValid( &buildable ) || buildable.IsActorBeingDestroyed() || buildable.GetIsDismantled() || buildable.IsDissolving();
}

void AKRBuildEffectActor::CleanupRemovedBuildables()
{
	for( const TWeakObjectPtr<AKRBuildable>& Member : mBuildables )
	{
		// With true, Get also returns an object that is marked as garbage. It is needed as the key
		// to its proxies; a plain Get would give null, and they would stay behind. Taking the
		// entry out of the map makes the cleanup happen once.
		const AKRBuildable* const Buildable = Member.Get( true );
		if( FProxyList Proxies; Buildable && IsRemoved( *Buildable ) && mComponentsByBuildable.RemoveAndCopyValue( Buildable, Proxies ) )
		{
			DestroyProxies( Proxies );
		}
	}
}

void AKRBuildEffectActor::DestroyProxies( const FProxyList& proxies )
{
	for( const TWeakObjectPtr<UMeshComponent>& WeakProxy : proxies )
	{
		if( UMeshComponent* const Proxy = WeakProxy.Get() )
		{
			// Removed from both lists, so there is no need to know which kind of proxy it is. A
			// list without it stays as it was.
			mMeshComponents.RemoveSingle( Proxy );
			mSplineBuildableComponents.RemoveSingle( Proxy );
			Proxy->DestroyComponent();
		}
	}
}

// --- The start ---

void AKRBuildEffectActor::Start()
{
	// The visuals come first, because the bounds and the spline length are measured on components
	// that must exist by then.
	CreateVisuals();
	SetupThrowQueue();
	CalculateBuildEffectBounds();
	mTotalSplineLength = GetTotalSplineLength();
	// At such a speed the splines would never finish appearing, so they skip the reveal and begin
	// with the glow.
	if( splineBuildEffectSpeed <= 0.f )
	{
		mSplineProgress = BuildEffect::Materialized;
	}
	SetupSlicePlane();

	// A player may have aimed at the batch before it had proxies.
	if( mIsDismantleMode )
	{
		SetDismantle( true );
	}
	SetActorTickEnabled( true );
}

void AKRBuildEffectActor::CalculateBuildEffectBounds()
{
	mActorBounds = GetComponentsBoundingBox( true, false );
	mVolume = static_cast<float>( mActorBounds.GetVolume() / 2. );
}

// --- The thrown items ---

void AKRBuildEffectActor::SetupThrowQueue()
{
	if( mCost.IsEmpty() )
	{
		// A batch that costs nothing acts as if its only item had already landed: the target is 1
		// at once, and the proxies appear without waiting.
		mMaterializeAmountPerThrow = 1.f;
		itemsThrown = 1;
		mCurrentMaterializeAmount = BuildEffect::Materialized;
		OnCostActorReachedTarget();
		return;
	}

	double NumItems = 0.;
	for( const FItemAmount& Cost : mCost )
	{
		NumItems += Cost.Amount;
	}
	for( const FItemAmount& Cost : mCost )
	{
		// Large costs are scaled to the budget: 300 and 100 items become 150 and 50 throws. Small
		// ones are thrown in full, so 20 and 5 items make 25 throws. Each item class gets at least
		// one, and with the rounding up the sum can go a little over the budget.
		const int32 ShareOfBudget = FMath::CeilToInt( Cost.Amount * static_cast<double>( BuildEffect::ThrowBudget ) / FMath::Max( NumItems, 1. ) );
		for( int32 NumLeft = FMath::Max( FMath::Min( Cost.Amount, ShareOfBudget ), 1 ); NumLeft > 0; --NumLeft )
		{
			mThrowQueue.Add( Cost.ItemClass );
		}
	}
	// The shares of all throws add up to 1, the progress at which the proxies have appeared. With
	// 25 throws, each counts 0.04.
	mMaterializeAmountPerThrow = 1.f / mThrowQueue.Num();
}

void AKRBuildEffectActor::UpdateCostQueue()
{
	// The throws are spread over the actor's first second. A long queue falls behind, because a frame has only one throw.
	const float TimeLeft = 1.f - FMath::Min( GetGameTimeSinceCreation(), 1.f );
	// Gives the number of items that should still be waiting. With 25 throws and half a second
	// left, 0.5 / 0.04 = 12.5 is rounded up to 13, so 12 stay. When the second is over, the result
	// is 0 and the queue drains completely.
	const int32 NumToKeep = FMath::Max( FMath::CeilToInt( TimeLeft / mMaterializeAmountPerThrow ), 1 ) - 1;
	if( mThrowQueue.Num() <= NumToKeep )
	{
		return;
	}
	const TSubclassOf<UKRItemDescriptor> Item = mThrowQueue[ 0 ];
	mThrowQueue.RemoveAt( 0 );

	// Picks a point on the line from front to back and one on the line from right to left, then a
	// point between the two. So the target stays within the four side midpoints.
	const FVector Lengthwise = FMath::Lerp( mSideMidpoints[ Front ], mSideMidpoints[ Back ], FMath::FRand() );
	const FVector Crosswise = FMath::Lerp( mSideMidpoints[ Right ], mSideMidpoints[ Left ], FMath::FRand() );
	const FVector Target = FMath::Lerp( Lengthwise, Crosswise, FMath::FRand() );
	if( const AActor* const Builder = GetOwner() )
	{
		const float TargetExtent = static_cast<float>( FMath::Min( mSideMidpoints[ Front ].X, mSideMidpoints[ Back ].X ) );
		SpawnCostEffectActor( Builder->GetActorTransform(), Target, TargetExtent, Item );
	}
	else
	{
		// Without an owner there is nowhere to throw from, so the proxies do not wait for items.
		mGenericProgress = BuildEffect::Materialized;
	}
	++itemsThrown;
}

void AKRBuildEffectActor::OnCostActorReachedTarget()
{
	// Zero means that nothing has arrived yet, so later arrivals leave the first time as it is.
	if( mFirstArrivalTime == 0.f )
	{
		mFirstArrivalTime = GetGameTimeSinceCreation();
	}
}

// --- The stages ---

void AKRBuildEffectActor::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );

	// Runs before the updates, so that they set no parameters on proxies of removed buildables.
	CleanupRemovedBuildables();
	UpdateGenericBuildables( deltaSeconds );
	// Delayed splines wait until the generic stage is over. A negative offset makes them wait
	// longer: -0.5 holds them until a progress of 2.5, which is reached because the generic
	// progress keeps growing after 2. A positive offset does not start them sooner.
	if( !mShouldDelayBelts || ( mGenericStageDone && mGenericProgress + mSplineDelayOffset >= BuildEffect::StageEnd ) )
	{
		UpdateSplineBuildables( deltaSeconds );
		mDidStartSplineEffect = true;
	}

	// A batch without splines gets here too, since UpdateSplineBuildables sets their progress to
	// the end. The flag keeps this from repeating in the ticks before the actor is destroyed.
	if( !mHasEnded && mGenericProgress >= BuildEffect::StageEnd && mSplineProgress >= BuildEffect::StageEnd )
	{
		ShowLightweightInstances();
		SetLifeSpan( BuildEffect::LifeSpanAfterEnd );
		BroadcastEnd();
	}
}

void AKRBuildEffectActor::TryPlayThumbSound()
{
	if( !mThumbSoundPlayed && mGenericProgress >= mThumbSoundPlayTime )
	{
		PlayThumbSound();
		mThumbSoundPlayed = true;
	}
}

void AKRBuildEffectActor::UpdateGenericBuildables( float deltaSeconds )
{
	UpdateCostQueue();
	TryPlayThumbSound();

	const auto IsMaterializing = [ this ] { return mGenericProgress < BuildEffect::Materialized - BuildEffect::ProgressTolerance; };
	if( IsMaterializing() )
	{
		// The progress follows the materialize amount and does not pass it, so the proxies stay
		// incomplete while that amount is below 1.
		mGenericProgress = FMath::FInterpTo( mGenericProgress, mCurrentMaterializeAmount, deltaSeconds, BuildEffect::ProgressFollowRate );
		if( mUseSlicePlane && mGenericProgress > BuildEffect::ProgressTolerance )
		{
			mSlicePlane->SetVisibility( true );
		}
		SetScalarOnProxies( mMeshComponents, BuildEffectParameter::Materialize, mGenericProgress );
		mSlicePlane->SetWorldLocation( FMath::Lerp( mSliceStart, mSliceEnd, mGenericProgress ) );
		UpdateVFX( mGenericProgress );
	}
	// Asked again instead of using an else, because the step above may have completed the reveal.
	// The glow then begins in the same frame.
	if( !IsMaterializing() )
	{
		mSlicePlane->SetVisibility( false );
		UpdateVFX( mGenericProgress );

		// The curves are read from 0 to 1 while the progress goes from 1 to 2, so a progress of
		// 1.25 reads them at 0.25. The second argument of Eval is the result for a curve without
		// keys.
		const float Glow = FMath::Clamp( mGenericProgress - BuildEffect::Materialized, 0.f, 1.f );
		SetScalarOnProxies( mMeshComponents, BuildEffectParameter::Materialize, 1.f );
		SetScalarOnProxies( mMeshComponents, BuildEffectParameter::HeatGlow, FMath::Clamp( mFadeCurve.GetRichCurveConst()->Eval( Glow, 1.f ), 0.f, 1.f ) );
		SetScalarOnProxies( mMeshComponents, BuildEffectParameter::FinalizeGlow, mGlowCurve.GetRichCurveConst()->Eval( Glow, 1.f ) );
		SetScalarOnProxies( mMeshComponents, BuildEffectParameter::Displacement, mOffsetCurve.GetRichCurveConst()->Eval( Glow, 0.f ) );
		mGenericProgress += deltaSeconds * mEndStageSpeed;
	}
	// Once set, this stays set, even if the progress is put back to 1 by a throw without an owner.
	mGenericStageDone |= mGenericProgress >= BuildEffect::StageEnd;
}

void AKRBuildEffectActor::UpdateSplineBuildables( float deltaSeconds )
{
	// Without splines this stage is over at once, which also keeps the zero length out of the
	// division below.
	if( mTotalSplineLength <= 0.f )
	{
		mSplineProgress = BuildEffect::StageEnd;
	}

	if( mSplineProgress < BuildEffect::SplineRevealOverrun )
	{
		SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::Materialize, mSplineProgress );
		SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::FinalizeGlow, 1.f );
		UpdateSplineVFX( mSplineProgress );
		if( mSplineProgress < BuildEffect::Materialized )
		{
			// Unreal units are centimetres, so the speed is in metres per second along all splines
			// together. With 2000 units and a speed of 10, the progress grows by 0.5 per second
			// and the reveal takes 2 seconds.
			const float Metres = mTotalSplineLength / 100.f;
			mSplineProgress += splineBuildEffectSpeed / Metres * deltaSeconds;
		}
		if( mSplineProgress >= BuildEffect::SplineRevealOverrun )
		{
			// A short spline passes the end of its reveal in one step, and would stay partly hidden while it glows.
			SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::Materialize, BuildEffect::Materialized );
		}
	}
	// Between 1 and 1.1, both blocks run in one frame. This one comes second, so its glow from the
	// curve replaces the fixed 1 set above.
	if( mSplineProgress >= BuildEffect::Materialized )
	{
		UpdateSplineVFX( mSplineProgress );

		const float Glow = FMath::Clamp( mSplineProgress - BuildEffect::Materialized, 0.f, 1.1f );
		const float Opacity = FMath::Clamp( mFadeCurve.GetRichCurveConst()->Eval( Glow, 1.f ), 0.f, 1.f );
		SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::FinalizeGlow, mGlowCurve.GetRichCurveConst()->Eval( Glow, 1.f ) );
		SetScalarOnProxies( mSplineBuildableComponents, BuildEffectParameter::Opacity, Opacity );
		mSplineProgress += deltaSeconds * mEndStageSpeed;
	}
}

void AKRBuildEffectActor::SetScalarOnProxies( const TArray<TObjectPtr<UMeshComponent>>& proxies, FName parameter, float value )
{
	for( UMeshComponent* const Proxy : proxies )
	{
		if( IsValid( Proxy ) )
		{
			Proxy->SetScalarParameterValueOnMaterials( parameter, value );
		}
	}
}

float AKRBuildEffectActor::GetTotalSplineLength() const
{
	float Length = 0.f;
	for( const USplineComponent* const Spline : mOrganizedSplines )
	{
		Length += Spline->GetSplineLength();
	}
	return Length;
}

FTransform AKRBuildEffectActor::GetTransformOnSplines( bool worldSpace ) const
{
	// Treats the splines as one line joined end to end. With lengths of 300 and 700 and a progress
	// of 0.5, the distance is 500, which lies 200 along the second spline. After the reveal, the
	// result stays at the end of the last one; without splines it is the identity.
	const float Distance = FMath::Clamp( mSplineProgress, 0.f, 1.f ) * GetTotalSplineLength();
	float SplineStart = 0.f;
	for( const USplineComponent* const Spline : mOrganizedSplines )
	{
		const float SplineEnd = SplineStart + Spline->GetSplineLength();
		if( Distance <= SplineEnd )
		{
			return Spline->GetTransformAtDistanceAlongSpline(
				Distance - SplineStart, worldSpace ? ESplineCoordinateSpace::World : ESplineCoordinateSpace::Local, false );
		}
		SplineStart = SplineEnd;
	}
	return FTransform::Identity;
}

// --- The end ---

void AKRBuildEffectActor::ShowLightweightInstances()
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	for( const FBuildEffectLightweightEntry& Entry : mLightweightEntries )
	{
		// The entry holds only a copy of the runtime data, so the live data is looked up by class
		// and index. A lightweight that is no longer found is skipped.
		if( FRuntimeBuildableInstanceData* const Lightweight = Lightweights ? Lightweights->FindValidLightweight( Entry.BuildableClass, Entry.RuntimeIndex )
																			: nullptr )
		{
			Lightweight->ShowInstances();
		}
	}
}

void AKRBuildEffectActor::BroadcastEnd()
{
	// Set before the broadcasts, so that a listener that destroys this actor does not make EndPlay
	// report the end a second time.
	mHasEnded = true;
	mOnGenericBuildEffectEnded.Broadcast();
	mOnSplineBuildEffectEnded.Broadcast();
}
