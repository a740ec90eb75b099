#pragma once

#include "CoreMinimal.h"

/** Categories of the debug display, each switched on by name ("ShowDebug Factory"). */
namespace KRDebugDisplay
{
	inline const FName Factory( TEXT( "Factory" ) );
	inline const FName FactoryConnections( TEXT( "FactoryConnections" ) );
	inline const FName Circuits( TEXT( "Circuits" ) );
	inline const FName Power( TEXT( "Power" ) );
	inline const FName Trains( TEXT( "Trains" ) );
	inline const FName TrainSignals( TEXT( "TrainSignals" ) );
	inline const FName TrainReservations( TEXT( "TrainReservations" ) );
	inline const FName Tracks( TEXT( "Tracks" ) );
	inline const FName Stations( TEXT( "Stations" ) );
	inline const FName TrainScheduler( TEXT( "TrainScheduler" ) );
	inline const FName TrainCouplers( TEXT( "TrainCouplers" ) );
	inline const FName Foundations( TEXT( "Foundations" ) );
	inline const FName Radiation( TEXT( "Radiation" ) );
	inline const FName RadiationSpheres( TEXT( "RadiationSpheres" ) );
	inline const FName ResourceSink( TEXT( "ResourceSink" ) );
	inline const FName AkAudioSources( TEXT( "AkAudioSources" ) );
	inline const FName AkAudioSourceAttenuations( TEXT( "AkAudioSourceAttenuations" ) );
	inline const FName PipeNetworks( TEXT( "PipeNetworks" ) );
	inline const FName PipeProbing( TEXT( "PipeProbing" ) );
	inline const FName PipeDetails( TEXT( "PipeDetails" ) );
	inline const FName PipePressure( TEXT( "PipePressure" ) );
	inline const FName PipePressureGroups( TEXT( "PipePressureGroups" ) );
	inline const FName PipeDeltaPressure( TEXT( "PipeDeltaPressure" ) );
	inline const FName PipeFlow( TEXT( "PipeFlow" ) );
	inline const FName PipeMoveToOverfillRatio( TEXT( "PipeMoveToOverfillRatio" ) );
	inline const FName Pooler( TEXT( "Pooler" ) );
	inline const FName SelfDriving( TEXT( "SelfDriving" ) );
	inline const FName BlueprintProxy( TEXT( "BlueprintProxy" ) );
	inline const FName TestManager( TEXT( "TestManager" ) );
	inline const FName TimeOfDay( TEXT( "TimeOfDay" ) );
	inline const FName FogOfWar( TEXT( "FogOfWar" ) );
	inline const FName MapMarkers( TEXT( "MapMarkers" ) );
	inline const FName CentralStorage( TEXT( "CentralStorage" ) );
}

/** Collision profiles of the project's configuration. */
namespace KRCollisionProfile
{
	inline const FName Hologram( TEXT( "Hologram" ) );
	inline const FName Clearance( TEXT( "Clearance" ) );
	inline const FName ClearanceDetector( TEXT( "ClearanceDetector" ) );
	inline const FName Resource( TEXT( "Resource" ) );
	inline const FName ResourceNoCollision( TEXT( "ResourceNoCollision" ) );
	inline const FName BuildingMesh( TEXT( "BuildingMesh" ) );
	inline const FName ConveyorSpline( TEXT( "ConveyorSpline" ) );
	inline const FName RailroadTrack( TEXT( "RailroadTrack" ) );
	inline const FName WireMesh( TEXT( "WireMesh" ) );
	inline const FName RailroadVehicle( TEXT( "RailroadVehicle" ) );
	inline const FName DerailedRailroadVehicle( TEXT( "DerailedRailroadVehicle" ) );
	inline const FName DerailedRailroadVehicleHologram( TEXT( "DerailedRailroadVehicleHologram" ) );
	inline const FName PortableMinerDispenser( TEXT( "PortableMinerDispenser" ) );
}

/** Keys of a creature's blackboard. */
namespace KRBlackboardKey
{
	inline const FName SelfActor( TEXT( "SelfActor" ) );
	inline const FName Spawner( TEXT( "Spawner" ) );
	inline const FName Spline( TEXT( "Spline" ) );
	inline const FName MinRoamingDistance( TEXT( "MinRoamingDistance" ) );
	inline const FName MaxRoamingDistance( TEXT( "MaxRoamingDistance" ) );
	inline const FName TargetActor( TEXT( "TargetActor" ) );
}

/** Tags that select the montages for the equipment that the character holds. */
namespace KREquipmentMontageTag
{
	inline const FName None( TEXT( "EquipmentInHand_None" ) );
	inline const FName OneHanded( TEXT( "EquipmentInHand_OneHanded" ) );
	inline const FName TwoHanded( TEXT( "EquipmentInHand_TwoHanded" ) );
}

/** Parameters of the gas cloud's particles. */
namespace KRGasCloudParameter
{
	inline const FName Locations( TEXT( "GasCloudLocations" ) );
	inline const FName NumPillarsInRegion( TEXT( "NumPillarsInRegion" ) );
}

/** Tags under which the asset registry knows a schematic without loading it. */
namespace KRSchematicAssetTag
{
	inline const FName IncludeInBuilds( TEXT( "mIncludeInBuilds" ) );
	inline const FName TechTier( TEXT( "mTechTier" ) );
}

/** Names that content and code agree on. */
namespace KRName
{
	inline const FName Bone( TEXT( "bone" ) );
	inline const FName StaticMeshInstance( TEXT( "SMInstance" ) );
	inline const FName Unset( TEXT( "UNSET" ) );
	inline const FName AssetRegistry( TEXT( "AssetRegistry" ) ); // the engine's module
}

/** The prefixes of the names of a building's main meshes. */
inline constexpr const TCHAR* KRMainMeshName = TEXT( "MainMesh" );

/** The key under which a player's online presence carries the session id. */
inline constexpr const TCHAR* KRPresenceSessionIdKey = TEXT( "SES_QVT_SessionId" );
/** The key under which a player's online presence carries the id of the game being played. */
inline constexpr const TCHAR* KRPresenceProductIdKey = TEXT( "SES_QVT_ProductId" );

/** The text written to logs and telemetry in place of a missing object or class. */
inline constexpr const TCHAR* KRNullText = TEXT( "NULL" );

/** Keys of the rules that a world is played by. */
namespace KRGameRules
{
	inline constexpr const TCHAR* NoUnlockCost = TEXT( "KR.GameRules.NoUnlockCost" );
	inline constexpr const TCHAR* UnlockInstantAltRecipes = TEXT( "KR.GameRules.UnlockInstantAltRecipes" );
	inline constexpr const TCHAR* GiveAllTiers = TEXT( "KR.GameRules.GiveAllTiers" );
	inline constexpr const TCHAR* UnlockAllResourceSinkSchematics = TEXT( "KR.GameRules.UnlockAllResourceSinkSchematics" );
	inline constexpr const TCHAR* UnlockAllResearchSchematics = TEXT( "KR.GameRules.UnlockAllResearchSchematics" );
	inline constexpr const TCHAR* StartingTier = TEXT( "KR.GameRules.StartingTier" );
	inline constexpr const TCHAR* NoPower = TEXT( "KR.GameRules.NoPower" );
	inline constexpr const TCHAR* DisableArachnidCreatures = TEXT( "KR.GameRules.DisableArachnidCreatures" );
	inline constexpr const TCHAR* SetGamePhase = TEXT( "KR.GameRules.SetGamePhase" );
}

/** Keys of the rules that hold for each player. */
namespace KRPlayerRules
{
	inline constexpr const TCHAR* CreatureHostilityMode = TEXT( "KR.PlayerRules.CreatureHostilityMode" );
	inline constexpr const TCHAR* KeepInventory = TEXT( "KR.PlayerRules.KeepInventory" );
	inline constexpr const TCHAR* NoBuildCost = TEXT( "KR.PlayerRules.NoBuildCost" );
	inline constexpr const TCHAR* FlightMode = TEXT( "KR.PlayerRules.FlightMode" );
	inline constexpr const TCHAR* GodMode = TEXT( "KR.PlayerRules.GodMode" );
}

/** The key of the user setting for the time of day at which a server may restart its session. */
inline constexpr const TCHAR* KRServerRestartTimeSlotKey = TEXT( "KR.ServerRestartTimeSlot" );

/** Keys of user settings and the console variables that they set. A name that ends in Group is a scalability group. */
namespace KRUserSettingName
{
	inline constexpr const TCHAR* VideoQuality = TEXT( "KR.VideoQuality" );
	inline constexpr const TCHAR* VideoQualityGroup = TEXT( "VideoQuality" );
	inline constexpr const TCHAR* MotionBlurEnabled = TEXT( "KR.MotionBlurEnabled" );
	inline constexpr const TCHAR* MotionBlurQuality = TEXT( "r.MotionBlurQuality" );
	inline constexpr const TCHAR* ArachnophobiaMode = TEXT( "KR.ArachnophobiaMode" );
	inline constexpr const TCHAR* NetworkQuality = TEXT( "KR.NetworkQuality" );
	inline constexpr const TCHAR* EnableQuickSwitchLanguage = TEXT( "KR.EnableQuickSwitchLanguage" );
	inline constexpr const TCHAR* EnableMouseSmoothing = TEXT( "KR.EnableMouseSmoothing" );
	inline constexpr const TCHAR* HotbarSwapDirection = TEXT( "KR.HotbarSwapDirection" );
	inline constexpr const TCHAR* FirstPersonFOVModifier = TEXT( "KR.FirstPersonFOVModifier" );
	inline constexpr const TCHAR* UpScalingMethod = TEXT( "KR.UpScalingMethod" );
	inline constexpr const TCHAR* FrameGeneration = TEXT( "KR.FrameGeneration" );
	inline constexpr const TCHAR* EnableSSR = TEXT( "QVT.EnableSSR" );
	inline constexpr const TCHAR* GlobalIlluminationQuality = TEXT( "sg.GlobalIlluminationQuality" );
	inline constexpr const TCHAR* PostProcessQuality = TEXT( "sg.PostProcessQuality" );
	inline constexpr const TCHAR* FoliageQuality = TEXT( "sg.FoliageQuality" );
	inline constexpr const TCHAR* FoliageLoadDistance = TEXT( "sg.FoliageLoadDistance" );
	inline constexpr const TCHAR* PoolLightQuality = TEXT( "sg.PoolLightQuality" );
	inline constexpr const TCHAR* PoolLightQualityGroup = TEXT( "PoolLightQuality" );
	inline constexpr const TCHAR* CloudQuality = TEXT( "sg.CloudQuality" );
	inline constexpr const TCHAR* CloudQualityGroup = TEXT( "CloudQuality" );
	inline constexpr const TCHAR* VolumetricCloud = TEXT( "r.VolumetricCloud" );
	inline constexpr const TCHAR* AntiAliasingMethod = TEXT( "r.AntiAliasingMethod" );
	inline constexpr const TCHAR* TSRPreset = TEXT( "sg.TSRPreset" );
	inline constexpr const TCHAR* TSRPresetGroup = TEXT( "TSRPreset" );
	inline constexpr const TCHAR* ScreenPercentage = TEXT( "r.ScreenPercentage" );
	inline constexpr const TCHAR* FullScreenMode = TEXT( "r.FullScreenMode" );
	inline constexpr const TCHAR* MaxFPS = TEXT( "t.MaxFPS" );
	inline constexpr const TCHAR* AudioParameterPrefix = TEXT( "RTPC." );
}

/** Parts of the names of saves and factory blueprints on disk. */
namespace KRFileName
{
	inline constexpr const TCHAR* SaveExtension = TEXT( ".sav" );
	inline constexpr const TCHAR* BackupSuffix = TEXT( "_BACK" ); // before the extension
	inline constexpr const TCHAR* BlueprintFolder = TEXT( "blueprints/" );
	inline constexpr const TCHAR* BlueprintExtension = TEXT( ".sbp" );
	inline constexpr const TCHAR* BlueprintConfigExtension = TEXT( ".sbpcfg" );
	inline constexpr const TCHAR* EditorSessionFolder = TEXT( "_Dev_PIE" );
	inline constexpr const TCHAR* EditorClientSessionFolder = TEXT( "_Dev_Client_PIE" );
}

/** Texts of the string table "Menus_UI" that code shows. They change with the current language. */
namespace KRText
{
	TESSELLARIS_API extern const FText YouGotKicked;
	TESSELLARIS_API extern const FText SessionOfflineFallbackTitle;
	TESSELLARIS_API extern const FText SessionOfflineFallbackBody;
}
