#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Subsystems/EngineSubsystem.h"
#include "KRDebugSettings.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnDebugSettingChanged, FName, Name );

/** The debug settings by type. Each map is independent: a name may have a value in several of them. */
USTRUCT()
struct TESSELLARIS_API FSettingsData
{
	GENERATED_BODY()

	TMap<FName, bool> Bools;
	TMap<FName, int64> Ints;
	TMap<FName, float> Floats;
	TMap<FName, FString> Strings;
};

/**
 * Keeps named switches and values for debugging. There is one store for each process, and it survives a restart: every write is saved at once to
 * DebugUI/Settings.data in the project's saved folder. Game thread only.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UDebugSettings : public UObject
{
	GENERATED_BODY()

public:
	/** Loads the file, unless the object is a template. */
	UDebugSettings();
	~UDebugSettings() override;

	/** Returns the store of the process; null if the engine does not run. */
	UFUNCTION( BlueprintCallable, Category = "Debug Settings" )
	static UDebugSettings* Get();

	// --- These return the default if the name has no value of the type ---

	bool GetBool( FName name, bool defaultValue ) const { return FindValue( Data.Bools, name, defaultValue ); }
	int64 GetInt( FName name, int64 defaultValue ) const { return FindValue( Data.Ints, name, defaultValue ); }
	float GetFloat( FName name, float defaultValue ) const { return FindValue( Data.Floats, name, defaultValue ); }
	FString GetString( FName name, const FString& defaultValue ) const { return FindValue( Data.Strings, name, defaultValue ); }

	// --- These broadcast SettingChanged, then save the file ---

	void SetBool( FName name, bool value ) { SetValue( Data.Bools, name, value ); }
	void SetInt( FName name, int64 value ) { SetValue( Data.Ints, name, value ); }
	void SetFloat( FName name, float value ) { SetValue( Data.Floats, name, value ); }
	void SetString( FName name, const FString& value ) { SetValue( Data.Strings, name, value ); }

	/** Removes the values of all types. Neither broadcasts nor saves: the file keeps them until the next write. */
	void Remove( FName name );

	/** Replaces all values with those of the file. Without a file, or with a damaged one, the store is empty. */
	void Load();
	void Save();
	/** Logs the label and, at VeryVerbose, all values. */
	void Dump( const FString& label ) const;
	/** Saves, and allows the garbage collector to delete the store. */
	void Shutdown();

	/** Broadcast after a setting was written, with its name. */
	UPROPERTY( BlueprintAssignable, Category = "Debug Settings" )
	FOnDebugSettingChanged SettingChanged;

private:
	template<class T> static T FindValue( const TMap<FName, T>& values, FName name, const T& defaultValue )
	{
		const T* const Found = values.Find( name );
		return Found ? *Found : defaultValue;
	}
	template<class T> void SetValue( TMap<FName, T>& values, FName name, const T& value )
	{
		values.Add( name, value );
		SettingChanged.Broadcast( name );
		Save();
	}

	UPROPERTY()
	FSettingsData Data;

	/** The full path of the file. */
	UPROPERTY()
	FString DataPath;
};

/** Owns the debug settings of the process. */
UCLASS()
class TESSELLARIS_API UDebugSettingsSubsystem : public UEngineSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override;
	void Deinitialize() override;

	UDebugSettings* GetDebugSettings() const { return DebugSettings; }

private:
	UPROPERTY()
	TObjectPtr<UDebugSettings> DebugSettings;
};

/** The debug settings for blueprints. Without a store, the getters return the default and the setters do nothing. */
UCLASS()
class TESSELLARIS_API UBPFLDebugSettings : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Debug Settings" )
	static bool GetDebugBool( FName Key, bool bDefault );
	UFUNCTION( BlueprintPure, Category = "Debug Settings" )
	static int64 GetDebugInt( FName Key, int64 Default );
	UFUNCTION( BlueprintPure, Category = "Debug Settings" )
	static float GetDebugFloat( FName Key, float Default );
	UFUNCTION( BlueprintPure, Category = "Debug Settings" )
	static FString GetDebugString( FName Key, const FString& Default );

	UFUNCTION( BlueprintCallable, Category = "Debug Settings" )
	static void SetDebugBool( FName Key, bool bValue );
	UFUNCTION( BlueprintCallable, Category = "Debug Settings" )
	static void SetDebugInt( FName Key, int64 Value );
	UFUNCTION( BlueprintCallable, Category = "Debug Settings" )
	static void SetDebugFloat( FName Key, float Value );
	UFUNCTION( BlueprintCallable, Category = "Debug Settings" )
	static void SetDebugString( FName Key, const FString& Value );
};
