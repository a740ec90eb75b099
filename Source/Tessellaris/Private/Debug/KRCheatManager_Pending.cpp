#include "Debug/KRCheatManager.h"

// TODO(Debug): the cheats of this file do nothing yet.

void UKRCheatManager::GiveItemStacks( TSubclassOf<UKRItemDescriptor>, int32 ) {}
void UKRCheatManager::Server_GiveItemStacks_Implementation( AKRCharacterPlayer*, TSubclassOf<UKRItemDescriptor>, int32 ) {}
void UKRCheatManager::GiveItemsSingle( TSubclassOf<UKRItemDescriptor>, int32 ) {}
void UKRCheatManager::Server_GiveItemsSingle_Implementation( AKRCharacterPlayer*, TSubclassOf<UKRItemDescriptor>, int32 ) {}
void UKRCheatManager::GiveUploadItemStack( TSubclassOf<UKRItemDescriptor> ) {}
void UKRCheatManager::Server_GiveUploadItemStack_Implementation( AKRCharacterPlayer*, TSubclassOf<UKRItemDescriptor> ) {}
void UKRCheatManager::ClearInventory() {}
void UKRCheatManager::Server_ClearInventory_Implementation() {}
void UKRCheatManager::CollectAllCrates() {}
void UKRCheatManager::Server_CollectAllCrates_Implementation() {}
void UKRCheatManager::PlayerFly( bool ) {}
bool UKRCheatManager::PlayerFly_Get() { return {}; }
void UKRCheatManager::PlayerAllFly( bool ) {}
void UKRCheatManager::Server_PlayerAllFly_Implementation( bool ) {}
bool UKRCheatManager::PlayerAllFly_Get() { return {}; }
void UKRCheatManager::PlayerNoClipModeOnFly( bool ) {}
bool UKRCheatManager::PlayerNoClipModeOnFly_Get() { return {}; }
void UKRCheatManager::GodMode( bool ) {}
void UKRCheatManager::Server_GodMode_Implementation( bool ) {}
bool UKRCheatManager::GodMode_Get() const { return {}; }
void UKRCheatManager::SetMaxHealth( float ) {}
void UKRCheatManager::Server_SetMaxHealth_Implementation( float ) {}
void UKRCheatManager::Heal() {}
void UKRCheatManager::Server_Heal_Implementation() {}
void UKRCheatManager::DamageSelf( float ) {}
void UKRCheatManager::Server_DamageSelf_Implementation( float ) {}
void UKRCheatManager::Die() {}
void UKRCheatManager::Server_Die_Implementation() {}
void UKRCheatManager::ReviveSelf() {}
void UKRCheatManager::Server_ReviveSelf_Implementation() {}
void UKRCheatManager::RagdollSelf() {}
void UKRCheatManager::Server_RagdollSelf_Implementation() {}
void UKRCheatManager::DestroyPawn() {}
void UKRCheatManager::StopPossessingCharacter() {}
void UKRCheatManager::Server_StopPossessingCharacter_Implementation() {}
void UKRCheatManager::PossessCharacterAtIndex( int32 ) {}
void UKRCheatManager::Server_PossessCharacterAtIndex_Implementation( int32 ) {}
void UKRCheatManager::BringAllUnpossessedPawnsHere() {}
void UKRCheatManager::Server_BringAllUnpossessedPawnsHere_Implementation() {}
void UKRCheatManager::UpdatePlayerNametags() {}
void UKRCheatManager::SetPlayerPrimaryCustomizationColor( FString ) {}
void UKRCheatManager::SetPlayerSecondaryCustomizationColor( FString ) {}
void UKRCheatManager::SetPlayerDetailCustomizationColor( FString ) {}
void UKRCheatManager::SetPlayerCustomizationHelmetDesc( TSubclassOf<UKRPlayerHelmetCustomizationDesc> ) {}
void UKRCheatManager::DumpPlayerCustomizationData() {}
void UKRCheatManager::SetCreatureHostility( EPlayerHostilityMode ) {}
void UKRCheatManager::PromoteToServerAdmin() {}
void UKRCheatManager::Server_PromoteToServerAdmin_Implementation( bool ) {}
void UKRCheatManager::DemoteToServerPlayer() {}
void UKRCheatManager::FastForwardIntroSequence( float ) {}
void UKRCheatManager::DumpHotbarShortcuts() {}
void UKRCheatManager::NoUnlockCost( bool ) {}
bool UKRCheatManager::NoUnlockCost_Get() { return {}; }
void UKRCheatManager::NoMessages( bool ) {}
bool UKRCheatManager::NoMessages_Get() { return {}; }
void UKRCheatManager::GiveAllSchematics() {}
void UKRCheatManager::Server_GiveAllSchematics_Implementation() {}
void UKRCheatManager::GiveAllSchematicsAndPhases() {}
void UKRCheatManager::Server_GiveAllSchematicsAndPhases_Implementation() {}
void UKRCheatManager::GiveAvailableSchematics() {}
void UKRCheatManager::Server_GiveAvailableSchematics_Implementation() {}
void UKRCheatManager::GiveActiveMilestoneSchematic() {}
void UKRCheatManager::Server_GiveActiveMilestoneSchematic_Implementation() {}
void UKRCheatManager::GiveCheatSchematics() {}
void UKRCheatManager::Server_GiveCheatSchematics_Implementation() {}
void UKRCheatManager::GivePrototypeSchematics() {}
void UKRCheatManager::Server_GivePrototypeSchematics_Implementation() {}
void UKRCheatManager::GiveStorySchematics() {}
void UKRCheatManager::Server_GiveStorySchematics_Implementation() {}
void UKRCheatManager::GiveSchematicsOfTier( int32 ) {}
void UKRCheatManager::Server_GiveSchematicsOfTier_Implementation( int32 ) {}
void UKRCheatManager::GiveAllResearchTrees() {}
void UKRCheatManager::Server_GiveAllResearchTrees_Implementation() {}
void UKRCheatManager::CompleteResearch() {}
void UKRCheatManager::Server_CompleteResearch_Implementation() {}
void UKRCheatManager::UnlockSpecificSchematic( TSubclassOf<UKRSchematic> ) {}
void UKRCheatManager::Server_UnlockSpecificSchematic_Implementation( TSubclassOf<UKRSchematic> ) {}
void UKRCheatManager::UnlockSpecificRecipe( TSubclassOf<UKRRecipe> ) {}
void UKRCheatManager::Server_UnlockSpecificRecipe_Implementation( TSubclassOf<UKRRecipe> ) {}
void UKRCheatManager::UnlockSpecificEmote( TSubclassOf<UKREmote> ) {}
void UKRCheatManager::Server_UnlockSpecificEmote_Implementation( TSubclassOf<UKREmote> ) {}
void UKRCheatManager::UnlockSpecificTape( TSubclassOf<UKRTapeData> ) {}
void UKRCheatManager::Server_UnlockSpecificTape_Implementation( TSubclassOf<UKRTapeData> ) {}
void UKRCheatManager::UnlockScannableResource( TSubclassOf<UKRResourceDescriptor> ) {}
void UKRCheatManager::Server_UnlockScannableResource_Implementation( TSubclassOf<UKRResourceDescriptor> ) {}
void UKRCheatManager::UnlockInventorySlots( int32 ) {}
void UKRCheatManager::Server_UnlockInventorySlots_Implementation( int32 ) {}
void UKRCheatManager::UnlockArmSlots( int32 ) {}
void UKRCheatManager::Server_UnlockArmSlots_Implementation( int32 ) {}
void UKRCheatManager::SetSAMIntensity( int32 ) {}
void UKRCheatManager::Server_SetSAMIntensity_Implementation( int32 ) {}
void UKRCheatManager::SetCentralStorageUploadSpeed( float ) {}
void UKRCheatManager::Server_SetCentralStorageUploadSpeed_Implementation( float ) {}
void UKRCheatManager::GiveResourceSinkCoupons( int32 ) {}
void UKRCheatManager::Server_GiveResourceSinkCoupons_Implementation( int32 ) {}
void UKRCheatManager::EnableCreativeMode() {}
void UKRCheatManager::SetGamePhase( UKRGamePhase* ) {}
void UKRCheatManager::Server_SetGamePhase_Implementation( UKRGamePhase* ) {}
void UKRCheatManager::SetNextGamePhase() {}
void UKRCheatManager::Server_SetNextGamePhase_Implementation() {}
void UKRCheatManager::ResetGamePhases() {}
void UKRCheatManager::Server_ResetGamePhases_Implementation() {}
void UKRCheatManager::ResetSchematics() {}
void UKRCheatManager::Server_ResetSchematics_Implementation() {}
void UKRCheatManager::ResetRecipes() {}
void UKRCheatManager::Server_ResetRecipes_Implementation() {}
void UKRCheatManager::ResetHubTutorial() {}
void UKRCheatManager::Server_ResetHubTutorial_Implementation() {}
void UKRCheatManager::SkipOnboarding() {}
void UKRCheatManager::Server_SkipOnboarding_Implementation() {}
void UKRCheatManager::GoToNextOnboardingStep() {}
void UKRCheatManager::Server_GoToNextOnboardingStep_Implementation() {}
void UKRCheatManager::SetTradingPostLevel( int32 ) {}
void UKRCheatManager::Server_SetTradingPostLevel_Implementation( int32 ) {}
void UKRCheatManager::DumpAllAvailableRecipes() {}
void UKRCheatManager::DumpUnlockedRecipesAndSchematics() {}
void UKRCheatManager::DumpSchematics() {}
void UKRCheatManager::DumpGamePhases() {}
void UKRCheatManager::Foliage_RemoveOneByOne( int32 ) {}
void UKRCheatManager::Server_Foliage_RemoveOneByOne_Implementation( int32 ) {}
void UKRCheatManager::Foliage_RemoveInBulk( int32 ) {}
void UKRCheatManager::Server_Foliage_RemoveInBulk_Implementation( int32 ) {}
void UKRCheatManager::Foliage_RemoveByTarget( float ) {}
void UKRCheatManager::Server_Foliage_RemoveByTarget_Implementation( float ) {}
void UKRCheatManager::Creature_SpawnNew( TSubclassOf<AKRCreature>, int32 ) {}
void UKRCheatManager::Server_Creature_SpawnNew_Implementation( TSubclassOf<AKRCreature>, int32 ) {}
void UKRCheatManager::Creature_KillAllCreatures() {}
void UKRCheatManager::Server_Creature_KillAllCreatures_Implementation() {}
void UKRCheatManager::Creature_KillAllCreaturesInRadius( float ) {}
void UKRCheatManager::Server_Creature_KillAllCreaturesInRadius_Implementation( float ) {}
void UKRCheatManager::Creature_CanAttackEachother( bool ) {}
void UKRCheatManager::Server_Creature_CanAttackEachother_Implementation( bool ) {}
void UKRCheatManager::Creature_SetStressEnabled( bool ) {}
void UKRCheatManager::Creature_ForceSpawnCreatures() {}
void UKRCheatManager::Server_Creature_ForceSpawnCreatures_Implementation() {}
void UKRCheatManager::Creature_AddCreatureOverride( TSubclassOf<AKRCreature>, TSubclassOf<AKRCreature> ) {}
void UKRCheatManager::Server_Creature_AddCreatureOverride_Implementation( TSubclassOf<AKRCreature>, TSubclassOf<AKRCreature> ) {}
void UKRCheatManager::Creature_SetArachnidCreaturesDisabled( bool ) {}
void UKRCheatManager::Server_Creature_SetArachnidCreaturesDisabled_Implementation( bool ) {}
void UKRCheatManager::SetTimeOfDay( int32, int32 ) {}
void UKRCheatManager::Server_SetTimeOfDay_Implementation( int32, int32 ) {}
int32 UKRCheatManager::SetTimeOfDay_hour_Get() { return {}; }
int32 UKRCheatManager::SetTimeOfDay_minute_Get() { return {}; }
void UKRCheatManager::SetTimeSpeedMultiplier( float ) {}
void UKRCheatManager::Server_SetTimeSpeedMultiplier_Implementation( float ) {}
void UKRCheatManager::SetTimeSpeedMultiplierResetTime( int32 ) {}
void UKRCheatManager::Server_SetTimeSpeedMultiplierResetTime_Implementation( int32 ) {}
void UKRCheatManager::SetNumberOfDaysSinceLastDeath( int32 ) {}
void UKRCheatManager::Server_SetNumberOfDaysSinceLastDeath_Implementation( int32 ) {}
void UKRCheatManager::SetSlomo( float ) {}
void UKRCheatManager::Server_SetSlomo_Implementation( float ) {}
void UKRCheatManager::SetPlanetPosition( float ) {}
void UKRCheatManager::Server_SetPlanetPosition_Implementation( float ) {}
void UKRCheatManager::SetPlanetPositionDeg( int32 ) {}
void UKRCheatManager::Server_SetPlanetPositionDeg_Implementation( int32 ) {}
void UKRCheatManager::SetPlanetMovementEnabled( bool ) {}
void UKRCheatManager::Server_SetPlanetMovementEnabled_Implementation( bool ) {}
void UKRCheatManager::SetPlanetSpeedMultiplier( float ) {}
void UKRCheatManager::Server_SetPlanetSpeedMultiplier_Implementation( float ) {}
void UKRCheatManager::ForceSetWeatherType( TSubclassOf<AKRWeatherReaction> ) {}
void UKRCheatManager::LockWeather( bool ) {}
void UKRCheatManager::TriggerRandomWorldEvent() {}
void UKRCheatManager::Server_TriggerRandomWorldEvent_Implementation() {}
void UKRCheatManager::SpawnFallingGiftBundle() {}
void UKRCheatManager::Server_SpawnFallingGiftBundle_Implementation() {}
void UKRCheatManager::HighlightPickupable( TSubclassOf<AKRItemPickup> ) {}
void UKRCheatManager::HighlightCrashSites() {}
void UKRCheatManager::ClearHighlightedActors() {}
void UKRCheatManager::Internal_HighlightPickupables() {}
void UKRCheatManager::Map_Reveal() {}
void UKRCheatManager::Server_Map_Reveal_Implementation() {}
void UKRCheatManager::NetMulticast_Map_Reveal_Implementation() {}
void UKRCheatManager::Map_Hide() {}
void UKRCheatManager::Server_Map_Hide_Implementation() {}
void UKRCheatManager::NetMulticast_Map_Hide_Implementation() {}
void UKRCheatManager::Map_RemoveMarker( int32 ) {}
void UKRCheatManager::ListDebugStartingPoint() {}
void UKRCheatManager::SetDebugStartingPoint( FName ) {}
void UKRCheatManager::SetRandomDebugStartingPoint() {}
void UKRCheatManager::RunGameplayTest( TSubclassOf<UKRGameplayTest> ) {}
void UKRCheatManager::Server_RunGameplayTest_Implementation( TSubclassOf<UKRGameplayTest> ) {}
void UKRCheatManager::NoCost( bool ) {}
void UKRCheatManager::Server_NoCost_Implementation( bool ) {}
bool UKRCheatManager::NoCost_Get() { return {}; }
void UKRCheatManager::NoPower( bool ) {}
void UKRCheatManager::Server_NoPower_Implementation( bool ) {}
bool UKRCheatManager::NoPower_Get() { return {}; }
void UKRCheatManager::NoFuel( bool ) {}
void UKRCheatManager::Server_NoFuel_Implementation( bool ) {}
bool UKRCheatManager::NoFuel_Get() { return {}; }
void UKRCheatManager::TurboBuildMode( bool ) {}
bool UKRCheatManager::TurboBuildMode_Get() { return {}; }
void UKRCheatManager::TurboProductionMode( bool ) {}
bool UKRCheatManager::TurboProductionMode_Get() { return {}; }
void UKRCheatManager::EnableBuildableTick( bool ) {}
void UKRCheatManager::Server_EnableBuildableTick_Implementation( bool ) {}
bool UKRCheatManager::EnableBuildableTick_Get() { return {}; }
void UKRCheatManager::ShowFactoryOnly( bool ) {}
void UKRCheatManager::Server_ShowFactoryOnly_Implementation( bool ) {}
bool UKRCheatManager::ShowFactoryOnly_Get() { return {}; }
void UKRCheatManager::HideFactoryOnly( bool ) {}
void UKRCheatManager::Server_HideFactoryOnly_Implementation( bool ) {}
bool UKRCheatManager::HideFactoryOnly_Get() { return {}; }
void UKRCheatManager::HideAllBuildings( bool ) {}
void UKRCheatManager::Server_HideAllBuildings_Implementation( bool ) {}
bool UKRCheatManager::HideAllBuildings_Get() const { return {}; }
void UKRCheatManager::RandomizeBuildingsColorSlot( uint8 ) {}
void UKRCheatManager::ReplayBuildingEffects( int32, bool ) {}
void UKRCheatManager::SetBuildingBucketHidden( int32, bool ) {}
void UKRCheatManager::SetFactoryDetailReplication( bool ) {}
bool UKRCheatManager::SetFactoryDetailReplication_Get() { return {}; }
void UKRCheatManager::SplitAllConveyors() {}
void UKRCheatManager::MergeAllConveyors() {}
void UKRCheatManager::Circuit_RebuildAll() {}
void UKRCheatManager::Server_Circuit_RebuildAll_Implementation() {}
void UKRCheatManager::Circuit_ResetFuses() {}
void UKRCheatManager::Server_Circuit_ResetFuses_Implementation() {}
void UKRCheatManager::Circuit_DumpCircuitsToLog() {}
void UKRCheatManager::Circuit_Bug_InsertDupeComponentIntoCircuit( int32 ) {}
void UKRCheatManager::Circuit_Bug_InsertDupeComponentIntoAnotherCircuit( int32, int32 ) {}
void UKRCheatManager::Pipe_FillFirstInEachNetwork() {}
void UKRCheatManager::Server_Pipe_FillFirstInEachNetwork_Implementation() {}
void UKRCheatManager::Pipe_EmptyAll() {}
void UKRCheatManager::Server_Pipe_EmptyAll_Implementation() {}
void UKRCheatManager::Pipe_ResetAll() {}
void UKRCheatManager::Server_Pipe_ResetAll_Implementation() {}
void UKRCheatManager::Pipe_TweakMaximumFlow( float ) {}
void UKRCheatManager::Pipe_TweakPressureLoss( float ) {}
void UKRCheatManager::Pipe_TweakOverfill( float, float ) {}
void UKRCheatManager::Pipe_TweakMinimumMaxContent( float, bool ) {}
void UKRCheatManager::Pipe_TweakGravity( float ) {}
void UKRCheatManager::Pipe_TweakFluidFriction( float ) {}
void UKRCheatManager::Pipe_TweakFluidDensity( float ) {}
void UKRCheatManager::Pipe_TweakFluidViscosity( float ) {}
void UKRCheatManager::Pipe_PrintTweakables() {}
void UKRCheatManager::Pipe_PrintMinSizes() {}
void UKRCheatManager::Pipe_SetVerboseLoggingOnAimedFluidBox( bool ) {}
void UKRCheatManager::Pipe_EnableProbingOnAimedIntegrant() {}
void UKRCheatManager::Pipe_DisableProbingOnAimedIntegrant() {}
void UKRCheatManager::Pipe_ClearProbingOnAllPipe() {}
void UKRCheatManager::Pipe_AddSelectedNetworkToDisplayDebugList() {}
void UKRCheatManager::Pipe_ClearDisplayDebugList() {}
void UKRCheatManager::Trains_EnableSelfDriving( bool ) {}
void UKRCheatManager::Trains_DisableSelfDriving() {}
void UKRCheatManager::Trains_EnableSelfDrivingForTestCase( FString ) {}
void UKRCheatManager::Trains_FillAllFreightCars( float ) {}
void UKRCheatManager::Server_Trains_FillAllFreightCars_Implementation( float ) {}
void UKRCheatManager::Trains_EmptyAllFreightCars() {}
void UKRCheatManager::Server_Trains_EmptyAllFreightCars_Implementation() {}
void UKRCheatManager::Trains_RerailAll() {}
void UKRCheatManager::Server_Trains_RerailAll_Implementation() {}
void UKRCheatManager::Trains_MarkTrackGraphsAsChanged() {}
void UKRCheatManager::Server_Trains_MarkTrackGraphsAsChanged_Implementation() {}
void UKRCheatManager::Trains_MarkTrackGraphsForRebuild() {}
void UKRCheatManager::Server_Trains_MarkTrackGraphsForRebuild_Implementation() {}
void UKRCheatManager::PurgeAllTrainState() {}
void UKRCheatManager::Server_PurgeAllTrainState_Implementation() {}
void UKRCheatManager::Vehicle_SpawnNew( TSubclassOf<AKRVehicle>, int32 ) {}
void UKRCheatManager::Server_Vehicle_SpawnNew_Implementation( TSubclassOf<AKRVehicle>, int32 ) {}
void UKRCheatManager::Vehicle_FlipDrivenVehicle() {}
void UKRCheatManager::Server_Vehicle_FlipDrivenVehicle_Implementation( AKRWheeledVehicle* ) {}
void UKRCheatManager::Vehicle_ResetDeadlocks() {}
void UKRCheatManager::Server_Vehicle_ResetDeadlocks_Implementation() {}
void UKRCheatManager::Vehicle_ResetTheChosenVehicle() {}
void UKRCheatManager::Server_Vehicle_ResetTheChosenVehicle_Implementation() {}
void UKRCheatManager::Vehicle_BringIdleDrones() {}
void UKRCheatManager::Server_Vehicle_BringIdleDrones_Implementation() {}
void UKRCheatManager::Vehicle_DumpInfoAboutLookedAtVehicle() {}
void UKRCheatManager::PurgeInactiveClientsFromSave( bool ) {}
void UKRCheatManager::Server_PurgeInactiveClientsFromSave_Implementation( AKRCharacterPlayer*, bool ) {}
void UKRCheatManager::PurgeAllBeaconsFromSave() {}
void UKRCheatManager::Server_PurgeAllBeaconsFromSave_Implementation() {}
void UKRCheatManager::PurgeDeathMarkersFromSave() {}
void UKRCheatManager::Server_PurgeDeathMarkersFromSave_Implementation() {}
void UKRCheatManager::Online_UpdateGameSession() {}
void UKRCheatManager::Online_TriggerPresenceUpdate() {}
void UKRCheatManager::Online_DumpConnectionString() {}
void UKRCheatManager::DumpComponentCounts() {}
void UKRCheatManager::DumpNonDormantActors() {}
void UKRCheatManager::DumpActiveGPUParticles() {}
void UKRCheatManager::DumpPlayerStates() {}
void UKRCheatManager::DumpItemPickups() {}
void UKRCheatManager::DumpActorRepresentations() {}
void UKRCheatManager::DumpSignificanceManagedObjects() {}
void UKRCheatManager::HitchNow( float ) {}
void UKRCheatManager::RunHardwareBenchmark( int32, float, float ) {}
void UKRCheatManager::Audio_ToggleLandingDebug() {}
void UKRCheatManager::Photo_ToggleAdvancedPhotoMode() {}
void UKRCheatManager::Photo_ToggleDebug() {}
void UKRCheatManager::Photo_PlaySequence() {}
void UKRCheatManager::Photo_AddCurrentPlayerPosAndRot() {}
void UKRCheatManager::Photo_ToggleSequencer() {}
void UKRCheatManager::Photo_SetManualFocusDistance( float ) {}
void UKRCheatManager::Photo_SetAperture( float ) {}
void UKRCheatManager::Photo_FocusTrackLookedAtObject() {}
void UKRCheatManager::Photo_ResetToDefault() {}
void UKRCheatManager::ToggleCameraMode() {}
void UKRCheatManager::HiddenHUDMode( bool ) {}
bool UKRCheatManager::HiddenHUDMode_Get() const { return {}; }
void UKRCheatManager::TavriMode( bool ) {}
bool UKRCheatManager::TavriMode_Get() { return {}; }
void UKRCheatManager::ShowSequenceList() {}
void UKRCheatManager::ClearMessageCooldown() {}
