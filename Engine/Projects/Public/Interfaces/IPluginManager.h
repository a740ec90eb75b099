#pragma once

#include "CoreMinimal.h"

enum class EPluginLoadedFrom
{
	Engine,
	Project,
};

/** The contents of a plugin's .uplugin file. */
struct FPluginDescriptor
{
	FString VersionName;
	FString FriendlyName;
	FString Description;
	FString CreatedBy;
};

/** A plugin that was found on disk. */
class IPlugin
{
public:
	IPlugin(const FString& InName, const FString& InBaseDir, EPluginLoadedFrom InLoadedFrom, const FPluginDescriptor& InDescriptor)
		: Name(InName)
		, BaseDir(InBaseDir)
		, Descriptor(InDescriptor)
		, LoadedFrom(InLoadedFrom)
	{}

	const FString& GetName() const { return Name; }
	FString GetContentDir() const { return BaseDir / TEXT("Content/"); }
	/** Returns the root of the plugin's packages, such as "/Name/". */
	FString GetMountedAssetPath() const { return TEXT("/") + Name + TEXT("/"); }
	const FPluginDescriptor& GetDescriptor() const { return Descriptor; }
	EPluginLoadedFrom GetLoadedFrom() const { return LoadedFrom; }

private:
	FString Name;
	FString BaseDir;
	FPluginDescriptor Descriptor;
	EPluginLoadedFrom LoadedFrom;
};

/** Finds the plugins in the project's folder Plugins. Each is a folder with a JSON file Name.uplugin. */
class PROJECTS_API IPluginManager
{
public:
	static IPluginManager& Get();

	/** Reads the files of all plugins again, and mounts their content. */
	void RefreshPluginsList();
	/** Returns the plugins, sorted by name. */
	TArray<TSharedRef<IPlugin>> GetEnabledPlugins();

private:
	void ReadDescriptor(const FString& Filename);

	TArray<TSharedRef<IPlugin>> Plugins;
	bool bIsListRead = false;
};
