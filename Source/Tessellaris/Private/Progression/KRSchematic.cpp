/*
 * Answers questions about schematic classes through static functions that read the default object
 * of the class, so no instance is needed. Simple getters return one field, or a fallback when the
 * class is missing. The functions further down combine those fields with the state of the world:
 * game rules, the current season, dependencies and the purchases kept by the schematic manager.
 * The manager in turn builds its decisions to grant on them.
 */
#include "Progression/KRSchematic.h"

#include "Algo/AllOf.h"
#include "Engine/Engine.h"
#include "Engine/Texture2D.h"
#include "Misc/PackageName.h"
#include "Progression/KRAvailabilityDependency.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlock.h"
#include "Resources/DescriptorAccess.h"
#include "Save/KRCustomVersions.h"
#include "Settings/IsGameRuleOn.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSchematic )

namespace
{
	/** Returns the default object of a schematic class. For any other class, logs a warning in the name of the accessor and returns null. */
	const UKRSchematic* FindSchematicDefaults( TSubclassOf<UKRSchematic> inClass, const TCHAR* accessor )
	{
		return FindDescriptor<UKRSchematic, EMissingClass::Warns>( inClass, accessor );
	}

	/** Returns the world that ticks, since a price is asked for without one. Between frames, it may be another world of the process. */
	const UWorld* FindTickingWorld()
	{
		// GWorld can be an editor world, which has no game running in it. The search then takes
		// the first game world in the engine's list, and null when there is none.
		if( GWorld && GWorld->IsGameWorld() )
		{
			return GWorld;
		}
		for( const FWorldContext& Context : GEngine->GetWorldContexts() )
		{
			if( Context.World() && Context.World()->IsGameWorld() )
			{
				return Context.World();
			}
		}
		return nullptr;
	}
}

void UKRSchematic::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// Registers the version with the archive. A saved asset then carries it, and code that loads
	// the asset can tell which format it has.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
}

FPrimaryAssetId UKRSchematic::GetPrimaryAssetId() const
{
	// The type is the name of the native base class, not that of the asset's own class, so
	// schematics share one asset type. A package /Game/Progression/Schematic_A gets the id
	// KRSchematic:Schematic_A. Two packages with the same short name would get the same id, so
	// those names must differ.
	return FPrimaryAssetId( UKRSchematic::StaticClass()->GetFName(), FPackageName::GetShortFName( GetOutermost()->GetFName() ) );
}

ESchematicType UKRSchematic::GetType( TSubclassOf<UKRSchematic> inClass )
{
	// The fallback EST_Custom keeps a missing class out of searches for other types, such as
	// milestones or tutorial steps.
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mType, ESchematicType::EST_Custom, TEXT( "KRSchematic::GetType" ) );
}

FText UKRSchematic::GetSchematicDisplayName( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mDisplayName, INVTEXT( "N/A" ), TEXT( "KRSchematic::GetSchematicDisplayName" ) );
}

FText UKRSchematic::GetSchematicDescription( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor( inClass, &UKRSchematic::mDescription, INVTEXT( "N/A" ), TEXT( "KRSchematic::GetSchematicDescription" ) );
}

FGameplayTag UKRSchematic::GetStatisticGameplayTag( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor( inClass, &UKRSchematic::mStatisticGameplayTag, FGameplayTag(), TEXT( "KRSchematic::GetStatisticGameplayTag" ) );
}

TSubclassOf<UKRSchematicCategory> UKRSchematic::GetSchematicCategory( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mSchematicCategory, nullptr, TEXT( "KRSchematic::GetSchematicCategory" ) );
}

float UKRSchematic::GetMenuPriority( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mMenuPriority, 0.f, TEXT( "KRSchematic::GetMenuPriority" ) );
}

int32 UKRSchematic::GetTechTier( TSubclassOf<UKRSchematic> inClass )
{
	// The fallback of -1 lies below the tier limit, so a comparison with the limit does not catch
	// a missing class. Code that grants has to test for null first, as WouldGrantSchematic does.
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mTechTier, -1, TEXT( "KRSchematic::GetTechTier" ) );
}

float UKRSchematic::GetTimeToComplete( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mTimeToComplete, -1.f, TEXT( "KRSchematic::GetTimeToComplete" ) );
}

bool UKRSchematic::GetIsPlayerSpecific( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mIsPlayerSpecific, false, TEXT( "KRSchematic::GetIsPlayerSpecific" ) );
}

FSlateBrush UKRSchematic::GetItemIcon( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mSchematicIcon, FSlateBrush(), TEXT( "KRSchematic::GetItemIcon" ) );
}

UTexture2D* UKRSchematic::GetSmallIcon( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor( inClass, &UKRSchematic::mSmallSchematicIcon, nullptr, TEXT( "KRSchematic::GetSmallIcon" ) );
}

bool UKRSchematic::GetHiddenUntilDependenciesMet( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor( inClass, &UKRSchematic::mHiddenUntilDependenciesMet, false, TEXT( "KRSchematic::GetHiddenUntilDependenciesMet" ) );
}

TArray<EEvents> UKRSchematic::GetRelevantEvents( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mRelevantEvents, {}, TEXT( "KRSchematic::GetRelevantEvents" ) );
}

FGameplayTag UKRSchematic::GetSchematicUnlockTag( TSubclassOf<UKRSchematic> inClass )
{
	return ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mSchematicUnlockTag, FGameplayTag(), TEXT( "KRSchematic::GetSchematicUnlockTag" ) );
}

// Appends to the array without emptying it, so earlier entries of the caller stay in place.
void UKRSchematic::GetSubCategories( TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematicCategory>>& out_subCategories )
{
	out_subCategories.Append( ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mSubCategories, {}, TEXT( "KRSchematic::GetSubCategories" ) ) );
}

// Returns a copy. It is empty for a missing class, for a schematic without a cost and while the
// rule for free unlocks is on, and the caller cannot tell these apart. Both the shop price and the
// remaining cost of a milestone start from this, so the one rule makes both free.
TArray<FItemAmount> UKRSchematic::GetCost( TSubclassOf<UKRSchematic> inClass )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::GetCost" ) );
	return Schematic && !IsGameRuleOn( FindTickingWorld(), KRGameRules::NoUnlockCost ) ? Schematic->mCost : TArray<FItemAmount>();
}

TArray<UKRUnlock*> UKRSchematic::GetUnlocks( TSubclassOf<UKRSchematic> inClass )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::GetUnlocks" ) );
	return Schematic ? TArray<UKRUnlock*>( Schematic->mUnlocks ) : TArray<UKRUnlock*>();
}

// Unlike GetCost, this passes over a null class without a warning and leaves the array as it was.
void UKRSchematic::GetSchematicDependencies( TSubclassOf<UKRSchematic> inClass, TArray<UKRAvailabilityDependency*>& out_schematicDependencies )
{
	if( const UKRSchematic* const Schematic = inClass.GetDefaultObject() )
	{
		out_schematicDependencies.Append( Schematic->mSchematicDependencies );
	}
}

void UKRSchematic::GetRelevantShopSchematics( TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematic>>& out_schematics )
{
	out_schematics.Append(
		ReadDescriptor<EMissingClass::Warns>( inClass, &UKRSchematic::mRelevantShopSchematics, {}, TEXT( "KRSchematic::GetRelevantShopSchematics" ) ) );
}

// Keeps only those related shop schematics that the manager currently offers. Without a manager
// nothing is offered, so the result is empty. The filter runs over the whole array, including what
// it held before the call.
void UKRSchematic::GetRelevantUnlockedShopSchematics(
	UObject* worldContext, TSubclassOf<UKRSchematic> inClass, TArray<TSubclassOf<UKRSchematic>>& out_schematics )
{
	if( !inClass || !worldContext )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRSchematic::GetRelevantUnlockedShopSchematics: class or world context was nullptr." ) );
		return;
	}
	TArray<TSubclassOf<UKRSchematic>> Offered;
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( worldContext ) )
	{
		Manager->GetAvailableSchematicsOfTypes( { ESchematicType::EST_ResourceSink }, Offered );
	}
	GetRelevantShopSchematics( inClass, out_schematics );
	out_schematics.RemoveAll( [ &Offered ]( TSubclassOf<UKRSchematic> schematic ) { return !Offered.Contains( schematic ); } );
}

bool UKRSchematic::IsIncludedInBuild( TSubclassOf<UKRSchematic> inClass )
{
	return FindSchematicDefaults( inClass, TEXT( "KRSchematic::IsIncludedInBuild" ) ) != nullptr;
}

// A single unlock that forbids repeats, or an empty slot in the list, makes the whole schematic a
// one-time purchase. The test for an empty list is needed because AllOf is true for no elements.
// GrantSchematic does not record a repeatable schematic as purchased, so the answer also decides
// whether it can be granted again.
bool UKRSchematic::IsRepeatPurchasesAllowed( TSubclassOf<UKRSchematic> inClass )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::IsRepeatPurchasesAllowed" ) );
	return Schematic && !Schematic->mUnlocks.IsEmpty()
		&& Algo::AllOf( Schematic->mUnlocks, []( const UKRUnlock* unlock ) { return unlock && unlock->IsRepeatPurchasesAllowed(); } );
}

// A schematic without dependencies passes, and an empty slot in the list counts as met. A missing
// class or world gives false.
bool UKRSchematic::AreSchematicDependenciesMet( TSubclassOf<UKRSchematic> inClass, UObject* worldContext )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::AreSchematicDependenciesMet" ) );
	const auto IsMet = [ worldContext ]( const UKRAvailabilityDependency* dependency )
	{ return !dependency || dependency->AreDependenciesMet( worldContext ); };
	return Schematic && worldContext && Algo::AllOf( Schematic->mSchematicDependencies, IsMet );
}

bool UKRSchematic::CanGiveAccessToSchematic( TSubclassOf<UKRSchematic> inClass, UObject* worldContext )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::CanGiveAccessToSchematic" ) );
	if( !Schematic )
	{
		return false;
	}
	if( !worldContext )
	{
		UE_LOG( LogGame, Warning, TEXT( "KRSchematic::CanGiveAccessToSchematic: world context was nullptr." ) );
		return false;
	}
	// Unmet dependencies refuse access only if the schematic says that they block it. Without that
	// flag it can be granted although GetSchematicState does not show it as available. The season
	// is required in both cases.
	return AKREventSubsystem::IsInSeason( worldContext, Schematic->mRelevantEvents )
		&& ( !Schematic->mDependenciesBlocksSchematicAccess || AreSchematicDependenciesMet( inClass, worldContext ) );
}

// The order of the tests decides the answer. A locked tier comes first, so even a purchased
// schematic reads as locked there. Purchased comes before the dependencies, so it still reads as
// purchased when they are no longer met. The hidden state is left for schematics that are neither
// purchased nor available.
ESchematicState UKRSchematic::GetSchematicState( TSubclassOf<UKRSchematic> inClass, UObject* worldContext )
{
	const UKRSchematic* const Schematic = FindSchematicDefaults( inClass, TEXT( "KRSchematic::GetSchematicState" ) );
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get( worldContext );
	if( !Schematic || !Manager || Manager->GetTechTierState( Schematic->mTechTier ) == ETechTierState::ETTS_Locked )
	{
		return ESchematicState::ESS_Locked;
	}
	if( Manager->IsSchematicPurchased( inClass ) )
	{
		return ESchematicState::ESS_Purchased;
	}
	if( AreSchematicDependenciesMet( inClass, worldContext ) )
	{
		return ESchematicState::ESS_Available;
	}
	return Schematic->mHiddenUntilDependenciesMet ? ESchematicState::ESS_Hidden : ESchematicState::ESS_Locked;
}

// Sorts from the lowest priority to the highest. TArray::Sort is not stable, so schematics of
// equal priority may change places.
void UKRSchematic::SortByMenuPriority( TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	schematics.Sort( []( TSubclassOf<UKRSchematic> a, TSubclassOf<UKRSchematic> b ) { return GetMenuPriority( a ) < GetMenuPriority( b ); } );
}
