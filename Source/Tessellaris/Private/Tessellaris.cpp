/*
 * Sets up the game module: at startup it registers each csv file below the configured content
 * folder as a string table and gives Slate the game's navigation config. It also holds the helpers
 * that turn net modes and enum values into names and names back into values.
 */
#include "Tessellaris.h"

#include "Engine/EngineBaseTypes.h"
#include "Framework/Application/SlateApplication.h"
#include "HAL/FileManager.h"
#include "Internationalization/StringTableRegistry.h"
#include "Misc/Paths.h"
#include "Modules/ModuleManager.h"
#include "Settings/KRLocalizationSettings.h"
#include "UI/KRNavigationConfig.h"

DEFINE_LOG_CATEGORY_STATIC( LogLocaTools, Log, Log );

IMPLEMENT_PRIMARY_GAME_MODULE( FTessellarisModule, Tessellaris, "Tessellaris" );
IMPLEMENT_TARGET_NAME_REGISTRATION( "TessellarisServer" );

bool GUseLegacyConveyorRenderer = false;

void FTessellarisModule::StartupModule()
{
	const TSharedRef<FKRNavigationConfig> NavigationConfig = MakeShared<FKRNavigationConfig>();

	RegisterStringTables();

	// FSlateApplication::Get asserts without an application, as on a dedicated server, so the
	// config is set only if there is one.
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().SetNavigationConfig( NavigationConfig );
	}
}

void FTessellarisModule::RegisterStringTables()
{
	const FString& FolderSetting = GetDefault<UKRLocalizationSettings>()->StringTablesFolder.Path;
	UE_LOG( LogLocaTools, Log, TEXT( "Loading up all available csv stringtables at: %s" ), *FolderSetting );

	const FString ProjectFolder = FPaths::ProjectDir();
	const FString Folder = FPaths::Combine( FPaths::ProjectContentDir(), FolderSetting );

	IFileManager::Get().IterateDirectoryRecursively( *Folder,
		[ & ]( const TCHAR* FileName, bool bIsDirectory )
		{
			if( bIsDirectory || !FPaths::GetExtension( FileName ).Equals( TEXT( "csv" ), ESearchCase::IgnoreCase ) )
			{
				// Returning true goes on to the next entry; false would end the whole iteration at
				// the first folder or foreign file.
				return true;
			}

			// "Menus/Players.csv" in the folder is the table "Menus/Players".
			FString TableId = FileName;
			// Joining with an empty string ends the prefix in a slash, which is then removed with
			// it. Otherwise the table name would start with that slash.
			TableId.RemoveFromStart( Folder / TEXT( "" ), ESearchCase::IgnoreCase );
			// Passing false keeps the folders in the name, so files of the same name in different
			// folders stay different tables.
			TableId = FPaths::GetBaseFilename( TableId, false );
			UE_LOG( LogLocaTools, Log, TEXT( "Loading up stringtable as %s at: %s" ), *TableId, FileName );

			FString RelativeFileName = FileName;
			FPaths::MakePathRelativeTo( RelativeFileName, *ProjectFolder );
			UE_LOG( LogLocaTools, Log, TEXT( "Loading up stringtable: %s" ), *RelativeFileName );

			// The table name also serves as its localization namespace. The file path is given
			// relative to the project folder, which is passed as its root.
			FStringTableRegistry::Get().Internal_LocTableFromFile( FName( *TableId ), TableId, RelativeFileName, ProjectFolder );
			return true;
		} );
}

const TCHAR* NetModeToString( int32 NetMode )
{
	switch( NetMode )
	{
	case NM_Standalone: return TEXT( "NM_Standalone" );
	case NM_DedicatedServer: return TEXT( "NM_DedicatedServer" );
	case NM_ListenServer: return TEXT( "NM_ListenServer" );
	case NM_Client: return TEXT( "NM_Client" );
	default: return TEXT( "NM_MAX" );
	}
}

// Enum must not be null, here and in StringToEnumInternal.
FString EnumToStringInternal( const UEnum* Enum, int64 Value ) { return Enum->GetNameStringByValue( Value ); }

int64 StringToEnumInternal( const UEnum* Enum, const FString& Name, int64 DefaultValue )
{
	const int64 Value = Enum->GetValueByNameString( Name );
	// INDEX_NONE is -1, so an enum entry whose value is -1 also gives the default.
	return Value == INDEX_NONE ? DefaultValue : Value;
}
