#pragma once

#include "CoreMinimal.h"
#include "KRLogCategories.h"
#include "Modules/ModuleInterface.h"

class UEnum;

/** The game's module. Its start-up fills the engine's string tables from the project's CSV files. */
class TESSELLARIS_API FTessellarisModule : public FDefaultGameModuleImpl
{
public:
	void StartupModule() override;

private:
	static void RegisterStringTables();
};

/** Whether conveyor belts are drawn with the legacy renderer. Decided once, when the engine starts. */
extern TESSELLARIS_API bool GUseLegacyConveyorRenderer;

/** Returns the name of a net mode, such as "NM_Client"; "NM_MAX" for an invalid value. */
TESSELLARIS_API const TCHAR* NetModeToString( int32 NetMode );

TESSELLARIS_API FString EnumToStringInternal( const UEnum* Enum, int64 Value );
TESSELLARIS_API int64 StringToEnumInternal( const UEnum* Enum, const FString& Name, int64 DefaultValue );
