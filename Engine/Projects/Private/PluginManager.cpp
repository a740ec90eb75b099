#include "Interfaces/IPluginManager.h"

#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"

#include <nlohmann/json.hpp>

DEFINE_LOG_CATEGORY_STATIC(LogPluginManager, Log, All);

IPluginManager& IPluginManager::Get()
{
	static IPluginManager Manager;
	return Manager;
}

void IPluginManager::RefreshPluginsList()
{
	bIsListRead = true;
	for (const TSharedRef<IPlugin>& Plugin : Plugins)
	{
		FPackageName::UnRegisterMountPoint(Plugin->GetMountedAssetPath(), Plugin->GetContentDir());
	}
	Plugins.Empty();

	TArray<FString> Filenames;
	IFileManager::Get().FindFilesRecursive(Filenames, *FPaths::ProjectPluginsDir(), TEXT("*.uplugin"), true, false);
	Filenames.Sort();
	for (const FString& Filename : Filenames)
	{
		ReadDescriptor(Filename);
	}
}

void IPluginManager::ReadDescriptor(const FString& Filename)
{
	TArray<uint8> Bytes;
	FFileHelper::LoadFileToArray(Bytes, *Filename);
	const nlohmann::json Json = nlohmann::json::parse(Bytes.GetData(), Bytes.GetData() + Bytes.Num(), nullptr, false);
	if (!Json.is_object())
	{
		UE_LOG(LogPluginManager, Error, TEXT("%s is not a valid plugin descriptor"), *Filename);
		return;
	}

	const auto GetText = [&Json](const char* Key)
	{
		const auto Found = Json.find(Key);
		return Found != Json.end() && Found->is_string() ? FString(UTF8_TO_TCHAR(Found->get_ref<const std::string&>().c_str())) : FString();
	};
	FPluginDescriptor Descriptor;
	Descriptor.VersionName = GetText("VersionName");
	Descriptor.FriendlyName = GetText("FriendlyName");
	Descriptor.Description = GetText("Description");
	Descriptor.CreatedBy = GetText("CreatedBy");

	const TSharedRef<IPlugin> Plugin = MakeShared<IPlugin>(
		FPaths::GetBaseFilename(Filename), FPaths::GetPath(Filename), EPluginLoadedFrom::Project, Descriptor);
	Plugins.Add(Plugin);
	FPackageName::RegisterMountPoint(Plugin->GetMountedAssetPath(), Plugin->GetContentDir());
}

TArray<TSharedRef<IPlugin>> IPluginManager::GetEnabledPlugins()
{
	if (!bIsListRead)
	{
		RefreshPluginsList();
	}
	return Plugins;
}
