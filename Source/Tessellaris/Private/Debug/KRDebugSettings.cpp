/*
 * Keeps named debug values of four types in memory and carries them between runs in a binary file
 * below the project's saved directory. The engine subsystem creates the settings object, whose
 * constructor loads the file, and has it saved when the subsystem shuts down. The static library
 * functions look the object up again at each call; while there is none, getters return the
 * caller's default and setters have no effect.
 */
#include "Debug/KRDebugSettings.h"

#include "Engine/Engine.h"
#include "HAL/FileManager.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Save/KRArchiveCount.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/NameAsStringProxyArchive.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDebugSettings )

// Everything is compiled in, but the category starts at Log, so the output of Dump appears only
// once its verbosity is raised.
DEFINE_LOG_CATEGORY_STATIC( LogDebugSettings, Log, VeryVerbose );

namespace
{
	/** Reads a map whose entries take at least minBytesEach bytes. A damaged one sets the archive's error flag. */
	template<class T> void ReadSettings( FArchive& ar, TMap<FName, T>& out_values, int64 minBytesEach )
	{
		out_values.Empty();
		int32 Num = 0;
		ar << Num;
		// A refused count becomes zero rounds, so the loop does not run on a damaged number.
		for( int32 NumLeft = CheckArchiveCount( ar, Num, minBytesEach ) ? Num : 0; NumLeft > 0; --NumLeft )
		{
			FName Name;
			T Value{};
			ar << Name << Value;
			// The test comes before Add, so an entry that was cut off does not enter the map.
			if( ar.IsError() )
			{
				return;
			}
			out_values.Add( Name, MoveTemp( Value ) );
		}
	}

	/** Reads or writes the contents of the settings file. */
	void SerializeSettings( FArchive& ar, FSettingsData& data )
	{
		if( !ar.IsLoading() )
		{
			// TMap writes an int32 count and then each key with its value, which is the layout
			// ReadSettings takes apart. The file has no tags, so the order floats, bools, ints,
			// strings has to match the reads below.
			ar << data.Floats << data.Bools << data.Ints << data.Strings;
			return;
		}
		// Names are stored as strings, and even an empty string takes its int32 length. A bool is
		// stored as a uint32, so a float or bool entry needs at least 4 + 4 = 8 bytes and an int
		// entry 4 + 8 = 12.
		constexpr int64 LeastNameBytes = sizeof( int32 );
		ReadSettings( ar, data.Floats, LeastNameBytes + sizeof( float ) );
		ReadSettings( ar, data.Bools, LeastNameBytes + sizeof( uint32 ) );
		ReadSettings( ar, data.Ints, LeastNameBytes + sizeof( int64 ) );
		ReadSettings( ar, data.Strings, LeastNameBytes + sizeof( int32 ) );
	}

	FString ToDumpText( bool value ) { return value ? TEXT( "true" ) : TEXT( "false" ); }
	FString ToDumpText( int64 value ) { return FString::Printf( TEXT( "%lld" ), value ); }
	FString ToDumpText( float value ) { return FString::Printf( TEXT( "%f" ), value ); }
	const FString& ToDumpText( const FString& value ) { return value; }

	template<class T> void DumpSettings( const TCHAR* heading, const TMap<FName, T>& values )
	{
		UE_LOG( LogDebugSettings, VeryVerbose, TEXT( "    %s" ), heading );
		for( const auto& [ Name, Value ] : values )
		{
			UE_LOG( LogDebugSettings, VeryVerbose, TEXT( "        %s %s" ), *Name.ToString().RightPad( 20 ), *ToDumpText( Value ) );
		}
	}
}

UDebugSettings::UDebugSettings()
{
	// Default objects and archetypes are only templates, so they touch no file.
	if( !HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		DataPath = FPaths::Combine( FPaths::ProjectSavedDir(), TEXT( "DebugUI" ), TEXT( "Settings.data" ) );
		Load();
	}
}

UDebugSettings::~UDebugSettings() { UE_LOG( LogDebugSettings, VeryVerbose, TEXT( "~DebugSettings" ) ); }

UDebugSettings* UDebugSettings::Get()
{
	const UDebugSettingsSubsystem* const Subsystem = GEngine ? GEngine->GetEngineSubsystem<UDebugSettingsSubsystem>() : nullptr;
	return Subsystem ? Subsystem->GetDebugSettings() : nullptr;
}

// The same name can exist once per type, so all four maps are searched. The file keeps the entry
// until the next Save.
void UDebugSettings::Remove( FName name )
{
	Data.Bools.Remove( name );
	Data.Ints.Remove( name );
	Data.Floats.Remove( name );
	Data.Strings.Remove( name );
}

void UDebugSettings::Load()
{
	Data = FSettingsData();
	TArray<uint8> Bytes;
	if( FFileHelper::LoadFileToArray( Bytes, *DataPath, FILEREAD_Silent ) )
	{
		FMemoryReader Reader( Bytes );
		FNameAsStringProxyArchive Archive( Reader );
		SerializeSettings( Archive, Data );
		if( Archive.IsError() )
		{
			// The next write replaces the file.
			const FString DamagedPath = DataPath + TEXT( ".damaged" );
			// Move takes the destination first, here and in Save.
			IFileManager::Get().Move( *DamagedPath, *DataPath );
			UE_LOG( LogDebugSettings, Warning, TEXT( "The debug settings are damaged, and all of them are dropped. The file is now '%s'" ), *DamagedPath );
			// Maps read before the error are dropped too: damage in the ints also costs the floats
			// and bools.
			Data = FSettingsData();
		}
	}
	Dump( TEXT( "Load" ) );
}

void UDebugSettings::Save()
{
	Dump( TEXT( "Save" ) );
	TArray<uint8> Bytes;
	FMemoryWriter Writer( Bytes );
	// The index of an FName differs between runs, so the proxy writes the text of each name
	// instead.
	FNameAsStringProxyArchive Archive( Writer );
	SerializeSettings( Archive, Data );

	// A full disk or a crash must not leave half a file.
	const FString NewPath = DataPath + TEXT( ".new" );
	if( FFileHelper::SaveArrayToFile( Bytes, *NewPath ) )
	{
		// Reached only after a complete write, so a failed one leaves the former file in place.
		IFileManager::Get().Move( *DataPath, *NewPath );
	}
}

void UDebugSettings::Dump( const FString& label ) const
{
	UE_LOG( LogDebugSettings, Verbose, TEXT( "%s" ), *label );
	DumpSettings( TEXT( "Bools" ), Data.Bools );
	DumpSettings( TEXT( "Ints" ), Data.Ints );
	DumpSettings( TEXT( "Floats" ), Data.Floats );
	DumpSettings( TEXT( "Strings" ), Data.Strings );
}

void UDebugSettings::Shutdown()
{
	Save();
	RemoveFromRoot();
}

void UDebugSettingsSubsystem::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	DebugSettings = NewObject<UDebugSettings>( this );
}

void UDebugSettingsSubsystem::Deinitialize()
{
	if( DebugSettings )
	{
		// Saving happens here and not in the destructor, which runs only when garbage collection
		// gets to the object.
		DebugSettings->Shutdown();
		DebugSettings = nullptr;
	}
	Super::Deinitialize();
}

bool UBPFLDebugSettings::GetDebugBool( FName Key, bool bDefault )
{
	const UDebugSettings* const Settings = UDebugSettings::Get();
	return Settings ? Settings->GetBool( Key, bDefault ) : bDefault;
}

int64 UBPFLDebugSettings::GetDebugInt( FName Key, int64 Default )
{
	const UDebugSettings* const Settings = UDebugSettings::Get();
	return Settings ? Settings->GetInt( Key, Default ) : Default;
}

float UBPFLDebugSettings::GetDebugFloat( FName Key, float Default )
{
	const UDebugSettings* const Settings = UDebugSettings::Get();
	return Settings ? Settings->GetFloat( Key, Default ) : Default;
}

FString UBPFLDebugSettings::GetDebugString( FName Key, const FString& Default )
{
	const UDebugSettings* const Settings = UDebugSettings::Get();
	return Settings ? Settings->GetString( Key, Default ) : Default;
}

void UBPFLDebugSettings::SetDebugBool( FName Key, bool bValue )
{
	if( UDebugSettings* const Settings = UDebugSettings::Get() )
	{
		Settings->SetBool( Key, bValue );
	}
}

void UBPFLDebugSettings::SetDebugInt( FName Key, int64 Value )
{
	if( UDebugSettings* const Settings = UDebugSettings::Get() )
	{
		Settings->SetInt( Key, Value );
	}
}

void UBPFLDebugSettings::SetDebugFloat( FName Key, float Value )
{
	if( UDebugSettings* const Settings = UDebugSettings::Get() )
	{
		Settings->SetFloat( Key, Value );
	}
}

void UBPFLDebugSettings::SetDebugString( FName Key, const FString& Value )
{
	if( UDebugSettings* const Settings = UDebugSettings::Get() )
	{
		Settings->SetString( Key, Value );
	}
}
