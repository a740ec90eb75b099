#pragma once

#include "CoreMinimal.h"

enum class EPluginLoadedFrom
{
	Engine,
	Project,
};

/** What a plugin says of itself. */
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
	/** The root of its packages: "/Name/". */
	FString GetMountedAssetPath() const { return TEXT("/") + Name + TEXT("/"); }
	const FPluginDescriptor& GetDescriptor() const { return Descriptor; }
	EPluginLoadedFrom GetLoadedFrom() const { return LoadedFrom; }

private:
	FString Name;
	FString BaseDir;
	FPluginDescriptor Descriptor;
	EPluginLoadedFrom LoadedFrom;
};

/** Knows the plugins below the project's folder Plugins: each a folder with a JSON file Name.uplugin. */
class PROJECTS_API IPluginManager
{
public:
	static IPluginManager& Get();

	/** Reads the descriptors anew and mounts the content of the plugins found. */
	void RefreshPluginsList();
	/** In the order of their names. */
	TArray<TSharedRef<IPlugin>> GetEnabledPlugins();

private:
	void ReadDescriptor(const FString& Filename);

	TArray<TSharedRef<IPlugin>> Plugins;
	bool bIsListRead = false;
};
