#include "Engine/BlueprintGeneratedClass.h"

#include "UObject/ContentFiles.h"

static const bool bMakesContentClasses = (FContentFiles::Get().SetMetaClass(&UBlueprintGeneratedClass::StaticClass), true);

bool UBlueprintGeneratedClass::GetGeneratedClassesHierarchy(const UClass* InClass, TArray<const UBlueprintGeneratedClass*>& OutBPGClasses)
{
	for (; InClass; InClass = InClass->GetSuperClass())
	{
		if (const UBlueprintGeneratedClass* const Class = Cast<UBlueprintGeneratedClass>(InClass))
		{
			OutBPGClasses.Add(Class);
		}
	}
	return true;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(BlueprintGeneratedClass)
