/*
 * Keeps two tables, what the creature sees and whom it holds aggro against, and picks targets and
 * paths from them. UpdateVisibilityData turns the sight memories into a level per target, and at 1
 * the target counts as actively visible. UpdateAggroData takes such targets into the aggro table
 * and raises or lowers their aggro, which asks for a state update. CanBeHostileTowards decides who
 * may enter or stay there. The getters for aggro targets then filter that table through
 * GetCandidates, directly or by way of one another.
 */
#include "AI/KRAIPerceptionComponent.h"
#include "Algo/StableSort.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureFamily.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavigationPath.h"
#include "NavigationSystem.h"
#include "Perception/AISenseConfig_Sight.h"
#include "Perception/AISense_Sight.h"
#include "Player/KRPlayerState.h"

/** How much the visibility of a target falls in a second while the target is out of sight. */
static constexpr float VisibilityReductionRate = 0.2f;

// ---------------------------------------------------------------------------------------------------------------------
// Whom the creature may attack

bool AKRCreatureController::IsValidTarget( const AActor* actor ) const
{
	const AKRCharacterBase* const Character = Cast<AKRCharacterBase>( actor );
	if( !IsValid( Character ) || !Character->IsAliveAndWell() )
	{
		return false;
	}
	// A player's character needs a controller, so a body that nobody controls is left alone; other
	// characters do not need one.
	return !Character->IsA<AKRCharacterPlayer>() || Character->GetController();
}

bool AKRCreatureController::CanBeHostileAgainstPlayer( const AKRCharacterPlayer* player ) const
{
	const AKRPlayerState* const State = player->GetControllingPlayerState();
	const EPlayerHostilityMode Mode = State ? State->GetCreatureHostility() : EPlayerHostilityMode::PHM_Default;
	if( Mode == EPlayerHostilityMode::PHM_Passive || player->IsInStartingPod() )
	{
		return false;
	}
	// Aggressors are looked up by controller, not by character, so a player who gets a new body is
	// still remembered.
	return Mode != EPlayerHostilityMode::PHM_Retaliate || mAggressors.Contains( player->GetController() );
}

bool AKRCreatureController::CanBeHostileTowards( const AActor* actor ) const
{
	if( ( IsValid( mControlledCreature ) && mControlledCreature->IsPassiveCreature() ) || !IsValidTarget( actor ) )
	{
		return false;
	}
	if( const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( actor ) )
	{
		return CanBeHostileAgainstPlayer( Player );
	}
	const AKRCreature* const Other = Cast<AKRCreature>( actor );
	if( !Other )
	{
		return true;
	}

	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	if( Other->IsPassiveCreature() || ( Subsystem && ( Subsystem->IsProtectedCreature( Other->GetClass() ) || !Subsystem->CanCreaturesAttackEachother() ) ) )
	{
		return false;
	}
	const TSubclassOf<UKRCreatureFamily> OwnFamily = IsValid( mControlledCreature ) ? mControlledCreature->GetCreatureFamily() : nullptr;
	const TSubclassOf<UKRCreatureFamily> OtherFamily = Other->GetCreatureFamily();
	// Hostility needs no family: if either side has none, an attack is allowed.
	if( !OwnFamily || !OtherFamily )
	{
		return true;
	}
	// Only the own family's opinion is asked, so hostility can be one-sided. Between different
	// families, every answer but friendly allows an attack.
	return OwnFamily != OtherFamily && OwnFamily.GetDefaultObject()->GetHostilityTowards( OtherFamily ) != ECreatureFamilyHostility::CFH_Friendly;
}

bool AKRCreatureController::IsActorConsideredThreat_Implementation( const AActor* actor ) const
{
	const AKRCharacterBase* const Character = Cast<AKRCharacterBase>( actor );
	if( Character && !Character->IsAliveAndWell() )
	{
		return false;
	}
	const AKRCreature* const Creature = Cast<AKRCreature>( actor );
	const AKRCreatureController* const Other = Creature ? Creature->GetController<AKRCreatureController>() : nullptr;
	// Another creature is a threat only if its controller could be hostile towards this one.
	// Whatever has no creature controller counts as a threat, players included.
	return !Other || Other->CanBeHostileTowards( mControlledCreature );
}

bool AKRCreatureController::CanBeAlertedByTarget_Implementation( const AActor* target ) const { return CanBeHostileTowards( target ); }

bool AKRCreatureController::IsReadyToDespawn() const
{
	// A player in the table holds the creature back even with no aggro or out of sight.
	return !mAggroTargets.ContainsByPredicate(
		[]( const FKRCreatureAggroData& data ) { return IsValid( data.Target ) && data.Target->IsA<AKRCharacterPlayer>(); } );
}

float AKRCreatureController::EvaluateAtSightDistance( const UCurveFloat* curve, const AActor* target ) const
{
	const UAISenseConfig_Sight* const Sight = IsValid( PerceptionComponent ) ? PerceptionComponent->GetSenseConfig<UAISenseConfig_Sight>() : nullptr;
	if( !IsValid( curve ) || !Sight )
	{
		return 0.f;
	}
	const float Distance = static_cast<float>( FVector::Dist( mControlledCreature->GetActorLocation(), target->GetActorLocation() ) );
	// The curve runs over the share of the sight radius: 1500 units at a radius of 3000 read it at
	// 0.5, and anything beyond the radius at 1. A radius of 0 also reads it at 1 instead of
	// dividing by zero.
	return curve->GetFloatValue( Sight->SightRadius > 0.f ? FMath::Clamp( Distance / Sight->SightRadius, 0.f, 1.f ) : 1.f );
}

// ---------------------------------------------------------------------------------------------------------------------
// What the creature sees

const FKRCreatureVisibilityData* AKRCreatureController::FindVisibilityData( const AActor* target ) const
{
	return mVisibleTargets.FindByPredicate( [ target ]( const FKRCreatureVisibilityData& data ) { return data.Target == target; } );
}

float AKRCreatureController::GetVisibilityLevelForTarget( AActor* target ) const
{
	const FKRCreatureVisibilityData* const Data = FindVisibilityData( target );
	return Data ? Data->VisibilityLevel : 0.f;
}

bool AKRCreatureController::IsTargetFullyVisible( AActor* target ) const
{
	const FKRCreatureVisibilityData* const Data = FindVisibilityData( target );
	return Data && Data->IsActivelyVisible;
}

void AKRCreatureController::SetVisibilityPerceivedForTarget( AActor* target, bool isPerceived )
{
	if( !IsValidTarget( target ) )
	{
		return;
	}
	FKRCreatureVisibilityData* Data = mVisibleTargets.FindByPredicate( [ target ]( const FKRCreatureVisibilityData& data ) { return data.Target == target; } );
	if( !Data && isPerceived )
	{
		Data = &mVisibleTargets.AddDefaulted_GetRef();
		Data->Target = target;
	}
	if( Data )
	{
		Data->IsPerceived = isPerceived;
	}
}

void AKRCreatureController::UpdatePerceivedTargets()
{
	if( !IsValid( PerceptionComponent ) )
	{
		return;
	}
	// All marks are cleared and then set again from the memories, so a target that has left the
	// sight loses its mark without an event.
	for( FKRCreatureVisibilityData& Data : mVisibleTargets )
	{
		Data.IsPerceived = false;
	}
	const FAISenseID Sight = UAISense::GetSenseID<UAISense_Sight>();
	for( const auto& Memory : PerceptionComponent->GetPerceptualData() )
	{
		// Without active sight this is null, which SetVisibilityPerceivedForTarget ignores.
		AActor* const Target = Memory.Value.IsSenseActive( Sight ) ? GetActualPerceivedActor( Memory.Value.Target.Get() ) : nullptr;
		if( Target != mControlledCreature )
		{
			SetVisibilityPerceivedForTarget( Target, true );
		}
	}
}

void AKRCreatureController::UpdateVisibilityData( float deltaTime )
{
	UpdatePerceivedTargets();
	// A new row has a level of 0 but is perceived, so it survives. An unseen one stays until its
	// level has run out.
	mVisibleTargets.RemoveAll( [ this ]( const FKRCreatureVisibilityData& data )
		{ return !IsValidTarget( data.Target ) || ( !data.IsPerceived && data.VisibilityLevel <= SMALL_NUMBER ); } );

	// Whoever hears of a change may change the table.
	for( int32 Index = 0; Index < mVisibleTargets.Num(); ++Index )
	{
		// This reference must not be used after OnTargetVisibilityChanged, since a new row can
		// move the array.
		FKRCreatureVisibilityData& Data = mVisibleTargets[ Index ];
		const bool WasVisible = Data.IsActivelyVisible;
		UpdateVisibilityLevel( Data, deltaTime );
		if( Data.IsActivelyVisible != WasVisible )
		{
			OnTargetVisibilityChanged( Data.Target, !WasVisible );
		}
	}
}

void AKRCreatureController::UpdateVisibilityLevel( FKRCreatureVisibilityData& data, float deltaTime )
{
	if( !data.IsPerceived )
	{
		// From 1 the level takes five seconds to reach 0. A tenth of a second out of sight leaves
		// 0.98, which already ends active visibility, but a target seen again soon has only the
		// missing 0.02 to regain.
		data.VisibilityLevel = FMath::Max( data.VisibilityLevel - VisibilityReductionRate * deltaTime, 0.f );
		data.IsActivelyVisible &= data.VisibilityLevel >= 1.f;
		return;
	}
	if( data.IsActivelyVisible || !IsValid( PerceptionComponent ) || !PerceptionComponent->GetSenseConfig<UAISenseConfig_Sight>() )
	{
		return;
	}
	const double Distance = FVector::Dist( mControlledCreature->GetActorLocation(), data.Target->GetActorLocation() );
	// The curve gives a gain per second: at 0.5, an unknown target outside the immediate radius
	// becomes visible after two seconds.
	data.VisibilityLevel += EvaluateAtSightDistance( mControlledCreature->GetVisibilityGainCurve(), data.Target ) * deltaTime;
	data.IsActivelyVisible = data.VisibilityLevel >= 1.f || Distance <= mControlledCreature->GetPerceptionSettings().ImmediateVisibilityRadius;
	// An active target is set to exactly 1, also when it was only close enough, so that its later
	// fall starts from there.
	data.VisibilityLevel = data.IsActivelyVisible ? 1.f : FMath::Max( data.VisibilityLevel, 0.f );
}

void AKRCreatureController::OnTargetVisibilityChanged_Implementation( AActor* target, bool isVisible )
{
	if( isVisible && IsValid( PerceptionComponent ) )
	{
		const FAISenseID Sight = UAISense::GetSenseID<UAISense_Sight>();
		const FActorPerceptionInfo* const Memory = PerceptionComponent->GetActorInfo( *target );
		if( Memory && Memory->IsSenseRegistered( Sight ) )
		{
			// The latest sight stimulus is passed on now that the target counts as visible. It is
			// copied because SenseActor may change the memory it comes from.
			SenseActor( target, FAIStimulus( Memory->LastSensedStimuli[ Sight ] ) );
		}
	}
	// The row is looked up only now, as the call above may have added it or moved the table.
	if( FKRCreatureAggroData* const Data = FindAggroData( target ) )
	{
		Data->IsVisible = isVisible;
	}
	mOnCreatureTargetVisibilityChanged.Broadcast( this, target, isVisible );
}

// ---------------------------------------------------------------------------------------------------------------------
// Aggro

FKRCreatureAggroData* AKRCreatureController::FindAggroData( const AActor* target )
{
	return mAggroTargets.FindByPredicate( [ target ]( const FKRCreatureAggroData& data ) { return data.Target == target; } );
}

float AKRCreatureController::GetAggroForTarget( const AActor* target ) const
{
	const FKRCreatureAggroData* const Data = mAggroTargets.FindByPredicate( [ target ]( const FKRCreatureAggroData& data ) { return data.Target == target; } );
	return Data ? Data->Aggro : 0.f;
}

FKRCreatureAggroData* AKRCreatureController::GetOrRegisterAggroTarget( AActor* target )
{
	if( !IsValid( mControlledCreature ) || !CanBeHostileTowards( target ) )
	{
		return nullptr;
	}
	if( target == mControlledCreature )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Creature \"%s\" attempted to register self as aggro target." ), *target->GetName() );
		return nullptr;
	}
	if( FKRCreatureAggroData* const Data = FindAggroData( target ) )
	{
		return Data;
	}
	UE_LOG( LogCreature, Verbose, TEXT( "Creature \"%s\" registered new aggro target \"%s\"." ), *mControlledCreature->GetName(), *target->GetName() );
	const bool IsVisible = IsTargetFullyVisible( target );
	mAggroTargets.Add( { target, 0.f, IsVisible } );
	TriggerStateUpdate( false );
	if( AKRCharacterPlayer* const Player = IsVisible ? Cast<AKRCharacterPlayer>( target ) : nullptr )
	{
		Player->RegisterPerceivingActor( mControlledCreature );
	}
	// The calls above may have changed the table, so the row is searched for again rather than
	// kept by pointer. The result can be null.
	return FindAggroData( target );
}

void AKRCreatureController::SetAggroForTarget( AActor* target, float newAggro, bool bImmediateStateUpdate )
{
	if( FKRCreatureAggroData* const Data = GetOrRegisterAggroTarget( target ) )
	{
		Data->Aggro = FMath::Clamp( newAggro, 0.f, mControlledCreature->GetMaximumAggroLevel() );
		TriggerStateUpdate( bImmediateStateUpdate );
	}
}

void AKRCreatureController::ModifyAggroForTarget( AActor* target, float aggroModification, bool bImmediateStateUpdate )
{
	if( !FMath::IsNearlyZero( aggroModification, SMALL_NUMBER ) )
	{
		// An unknown target counts from 0, so a reduction of 5 registers it with an aggro of 0.
		SetAggroForTarget( target, GetAggroForTarget( target ) + aggroModification, bImmediateStateUpdate );
	}
}

void AKRCreatureController::NullifyAllAggro( bool bImmediateStateUpdate )
{
	// Targets that are still visible and may be attacked return with no aggro at the next
	// UpdateAggroData.
	mAggroTargets.Empty();
	TriggerStateUpdate( bImmediateStateUpdate );
}

void AKRCreatureController::UpdateAggroData( float deltaTime )
{
	const int32 NumBefore = mAggroTargets.Num();
	mAggroTargets.RemoveAll( [ this ]( const FKRCreatureAggroData& data )
		{ return ( !data.IsVisible && FMath::IsNearlyZero( data.Aggro, SMALL_NUMBER ) ) || !CanBeHostileTowards( data.Target ); } );
	RegisterVisibleAggroTargets();
	// One row gone and one new leave the number equal, but registering the new one has already
	// asked for an update.
	if( mAggroTargets.Num() != NumBefore )
	{
		TriggerStateUpdate( false );
	}
	// The loop relies on UpdateAggroLevel asking only for postponed updates, which set a flag and
	// leave the table alone.
	for( FKRCreatureAggroData& Data : mAggroTargets )
	{
		UpdateAggroLevel( Data, deltaTime );
	}
}

void AKRCreatureController::RegisterVisibleAggroTargets()
{
	for( int32 Index = 0; Index < mVisibleTargets.Num(); ++Index )
	{
		if( mVisibleTargets[ Index ].IsActivelyVisible )
		{
			GetOrRegisterAggroTarget( mVisibleTargets[ Index ].Target );
		}
	}
}

void AKRCreatureController::UpdateAggroLevel( FKRCreatureAggroData& data, float deltaTime )
{
	float Change = 0.f;
	if( IsTargetFullyVisible( data.Target ) )
	{
		// A curve value of 0.5 and a rate of 10 give 5 aggro per second, or 0.5 in a tenth of a
		// second.
		const float GainRate = EvaluateAtSightDistance( mControlledCreature->GetAggroGainRateCurve(), data.Target ) * mControlledCreature->GetAggroGainRate();
		Change = FMath::Max( GainRate, 0.f ) * deltaTime;
	}
	else if( !IsCurrentActionRunning() )
	{
		// Aggro towards a target out of sight falls only between actions, so a long action does
		// not use it up.
		Change = -FMath::Max( mControlledCreature->GetAggroReductionRate(), 0.f ) * deltaTime;
	}
	if( !FMath::IsNearlyZero( Change, SMALL_NUMBER ) )
	{
		data.Aggro = FMath::Clamp( data.Aggro + Change, 0.f, mControlledCreature->GetMaximumAggroLevel() );
		TriggerStateUpdate( false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The choice of a target

bool AKRCreatureController::IsAggroTargetVisible( const FKRCreatureAggroData& aggroData, ETargetVisibilityRequirement visibilityRequirement ) const
{
	switch( visibilityRequirement )
	{
	case ETargetVisibilityRequirement::TVR_None: return true;
	case ETargetVisibilityRequirement::TVR_Visible: return aggroData.IsVisible;
	case ETargetVisibilityRequirement::TVR_RecentlyVisible:
		return IsValid( PerceptionComponent ) && IsValid( aggroData.Target )
			&& PerceptionComponent->HasActiveStimulus( *aggroData.Target, UAISense::GetSenseID<UAISense_Sight>() );
	}
	return false;
}

bool AKRCreatureController::FilterAggroTarget( const FKRCreatureAggroData& aggroData ) const
{
	// The threshold itself is enough here, unlike at the start of a fight. With a threshold of 50,
	// a target at 30 is a candidate in other states but not in a fight.
	return mCurrentBehaviorState != ECreatureState::CS_Fight
		|| ( CanBeHostileTowards( aggroData.Target ) && aggroData.Aggro >= mControlledCreature->GetAggroFightThreshold() );
}

TArray<const FKRCreatureAggroData*> AKRCreatureController::GetCandidates( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	// The pointers lead into mAggroTargets, so callers must finish with them before that table
	// changes.
	TArray<const FKRCreatureAggroData*> Candidates;
	if( IsValid( mControlledCreature ) )
	{
		for( const FKRCreatureAggroData& Data : mAggroTargets )
		{
			if( ( minimumAggro <= 0.f || Data.Aggro >= minimumAggro ) && IsAggroTargetVisible( Data, visibilityRequirement ) && FilterAggroTarget( Data ) )
			{
				Candidates.Add( &Data );
			}
		}
	}
	return Candidates;
}

TArray<AActor*> AKRCreatureController::GetAllTargets( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	TArray<AActor*> Targets;
	for( const FKRCreatureAggroData* const Candidate : GetCandidates( visibilityRequirement, minimumAggro ) )
	{
		Targets.Add( Candidate->Target );
	}
	return Targets;
}

AActor* AKRCreatureController::GetHighestAggroTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	const FKRCreatureAggroData* Best = nullptr;
	for( const FKRCreatureAggroData* const Candidate : GetCandidates( visibilityRequirement, minimumAggro ) )
	{
		if( !Best || Candidate->Aggro > Best->Aggro )
		{
			Best = Candidate;
		}
	}
	return Best ? Best->Target.Get() : nullptr;
}

/** Returns the actor that is closest to a location. Of several at the same distance, the first one counts. */
static AActor* FindClosestActor( const TArray<AActor*>& actors, const FVector& location )
{
	AActor* Closest = nullptr;
	float ClosestDistanceSq = 0.f;
	for( AActor* const Actor : actors )
	{
		const float DistanceSq = IsValid( Actor ) ? static_cast<float>( FVector::DistSquared( Actor->GetActorLocation(), location ) ) : 0.f;
		if( IsValid( Actor ) && ( !Closest || DistanceSq < ClosestDistanceSq ) )
		{
			Closest = Actor;
			ClosestDistanceSq = DistanceSq;
		}
	}
	return Closest;
}

AActor* AKRCreatureController::GetClosestTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	const TArray<AActor*> Targets = GetAllTargets( visibilityRequirement, minimumAggro );
	// Targets come only from a valid creature, so its location can be read once the list is not
	// empty.
	return Targets.IsEmpty() ? nullptr : FindClosestActor( Targets, mControlledCreature->GetActorLocation() );
}

AActor* AKRCreatureController::GetRandomTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	const TArray<AActor*> Targets = GetAllTargets( visibilityRequirement, minimumAggro );
	if( mAggroTargets.Num() < 2 || Targets.IsEmpty() )
	{
		return GetHighestAggroTarget( visibilityRequirement, minimumAggro );
	}
	// FRand can return 1, which would point past the end, hence the upper limit. With four
	// targets, 0.6 gives 2.4 and so index 2, while 1 gives 4, cut to 3.
	return Targets[ FMath::Min( FMath::TruncToInt( static_cast<float>( Targets.Num() ) * FMath::FRand() ), Targets.Num() - 1 ) ];
}

AActor* AKRCreatureController::GetRandomWeightedTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const
{
	TArray<const FKRCreatureAggroData*> Candidates = GetCandidates( visibilityRequirement, minimumAggro );
	if( mAggroTargets.Num() >= 2 && !Candidates.IsEmpty() )
	{
		float TotalAggro = 0.f;
		for( const FKRCreatureAggroData* const Candidate : Candidates )
		{
			TotalAggro += Candidate->Aggro;
		}
		// Sorted upwards, the first candidate to reach the threshold is the one with the least
		// sufficient aggro. With 10, 30 and 60, the sum is 100: a roll of 0.05 picks the 10, 0.2
		// picks the 30 and 0.5 the 60.
		Algo::StableSort( Candidates, []( const FKRCreatureAggroData* a, const FKRCreatureAggroData* b ) { return a->Aggro < b->Aggro; } );

		// The threshold is compared with each single aggro, so targets with little aggro are chosen less often than their share.
		const float Threshold = TotalAggro * FMath::FRand();
		const FKRCreatureAggroData* const* const Chosen = Candidates.FindByPredicate(
			[ Threshold ]( const FKRCreatureAggroData* candidate ) { return candidate->Aggro >= Threshold; } );
		if( Chosen )
		{
			return ( *Chosen )->Target;
		}
	}
	// A roll high enough to beat each single aggro also ends here, as 0.8 does with 10, 30 and 60:
	// the threshold of 80 is out of reach and the 60 is taken.
	return GetHighestAggroTarget( visibilityRequirement, minimumAggro );
}

AActor* AKRCreatureController::GetNearestAlertTarget() const
{
	TArray<AActor*> Targets;
	for( const FKRCreatureVisibilityData& Data : mVisibleTargets )
	{
		if( Data.IsActivelyVisible && CanBeAlertedByTarget( Data.Target ) )
		{
			Targets.Add( Data.Target );
		}
	}
	return Targets.IsEmpty() || !IsValid( mControlledCreature ) ? nullptr : FindClosestActor( Targets, mControlledCreature->GetActorLocation() );
}

UNavigationPath* AKRCreatureController::GetCachedPathToTarget( AActor* target, float cacheLifetime, TSubclassOf<UNavigationQueryFilter> queryFilter )
{
	if( !IsValid( target ) || !GetPawn() )
	{
		return nullptr;
	}
	const float Now = static_cast<float>( GetWorld()->GetTimeSeconds() );
	FKRCreaturePathToTarget* Cached = mCachedPathToTargets.FindByPredicate(
		[ & ]( const FKRCreaturePathToTarget& entry ) { return entry.Target == target && entry.QueryFilter == queryFilter; } );
	// A row written at second 10 with a lifetime of 2 serves until second 12. The lifetime comes
	// from the caller, so one row can be fresh for one and stale for another.
	if( Cached && Now <= Cached->TimeCached + cacheLifetime )
	{
		return Cached->PathObject;
	}

	const UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	if( !IsValid( Navigation ) )
	{
		return nullptr;
	}
	FNavLocation Ground;
	// A zero extent makes the navigation system use its default search extent. If no ground is
	// found near the target, its own location is the goal.
	const bool IsOnGround = Navigation->ProjectPointToNavigation( target->GetActorLocation(), Ground, FVector::ZeroVector, &GetNavAgentPropertiesRef() );
	const FVector Destination = IsOnGround ? Ground.Location : target->GetActorLocation();
	const auto FindPath = [ & ]
	{ return UNavigationSystemV1::FindPathToLocationSynchronously( this, GetPawn()->GetActorLocation(), Destination, mControlledCreature, queryFilter ); };
	UNavigationPath* Path = FindPath();
	// An object without a usable path may mean that the creature is stuck. After a successful
	// attempt to free it, the path is searched once more from its present location, which the
	// lambda reads anew.
	if( IsValid( Path ) && !Path->IsValid() && TryUnstuckCreature() )
	{
		Path = FindPath();
	}

	if( !Cached )
	{
		Cached = &mCachedPathToTargets.AddDefaulted_GetRef();
		Cached->Target = target;
		Cached->QueryFilter = queryFilter;
	}
	Cached->TimeCached = Now;
	// A failed search is stored as well, so it is not repeated until the row is too old.
	Cached->PathObject = Path;
	return Path;
}
