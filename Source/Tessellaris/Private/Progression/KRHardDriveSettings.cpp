/*
 * Chooses the schematics that a hard drive offers as rewards. The candidates are alternate
 * schematics that pass the schematic manager's dependency filter and are not yet purchased; a
 * limited number of them is then drawn at random. The settings come from a class default object,
 * and both they and the schematic manager must exist.
 */
#include "Progression/KRHardDriveSettings.h"

#include "KRGlobalSettings.h"
#include "KRLogCategories.h"
#include "Progression/KRSchematicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHardDriveSettings )

const UKRHardDriveSettings& UKRHardDriveSettings::GetChecked()
{
	const UKRHardDriveSettings* const Settings = UKRGlobalSettings::GetHardDriveSettingsCDO();
	checkf( Settings, TEXT( "The global settings name no hard drive settings" ) );
	return *Settings;
}

TArray<TSubclassOf<UKRSchematic>> UKRHardDriveSettings::GetResearchRewardPackages( UWorld* world )
{
	const UKRHardDriveSettings& Settings = GetChecked();
	TArray<TSubclassOf<UKRSchematic>> Candidates;
	Settings.GetValidSchematicRewardDrops( AKRSchematicManager::Get( world ), Candidates );
	return Settings.GetFinalSchematicRewards( Candidates );
}

void UKRHardDriveSettings::GetValidSchematicRewardDrops( AKRSchematicManager* schematicManager, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	checkf( schematicManager, TEXT( "Hard drive rewards need a schematic manager" ) );
	TArray<TSubclassOf<UKRSchematic>> Alternates;
	schematicManager->GetAllSchematicsOfTypeFilteredOnDependency( ESchematicType::EST_Alternate, Alternates );
	Alternates.RemoveAll( [ schematicManager ]( TSubclassOf<UKRSchematic> schematic ) { return schematicManager->IsSchematicPurchased( schematic ); } );
	out_schematics.Append( Alternates );
}

TArray<TSubclassOf<UKRSchematic>> UKRHardDriveSettings::GetFinalSchematicRewards( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const
{
	TArray<TSubclassOf<UKRSchematic>> Pool = schematics;
	TArray<TSubclassOf<UKRSchematic>> Rewards;
	// Stops at the wanted count or when the pool runs dry, so two candidates for three places give
	// at most two rewards.
	while( !Pool.IsEmpty() && Rewards.Num() < mUniqueItemCount )
	{
		const int32 Index = FMath::TruncToInt32( FMath::FRand() * static_cast<float>( Pool.Num() - 1 ) );
		if( Pool[ Index ] )
		{
			Rewards.Add( Pool[ Index ] );
		}
		else
		{
			UE_LOG( LogGame, Warning, TEXT( "Attempted to add a HardDrive reward with a null schematic reference" ) );
		}
		// Removing the entry keeps it from being drawn twice. It also has to happen for a null
		// entry, or the loop might never end.
		Pool.RemoveAt( Index );
	}
	return Rewards;
}
