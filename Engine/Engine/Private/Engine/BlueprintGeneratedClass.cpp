/*
 * Makes UBlueprintGeneratedClass the class of classes that come from content, and gives such a
 * class a construction script if it has construction nodes.
 */
#include "Engine/BlueprintGeneratedClass.h"

#include "Engine/SimpleConstructionScript.h"
#include "UObject/ContentFiles.h"

// The value is not important; initializing it registers the class before main starts.
static const bool bMakesContentClasses = (FContentFiles::Get().SetMetaClass(&UBlueprintGeneratedClass::StaticClass), true);

bool UBlueprintGeneratedClass::GetGeneratedClassesHierarchy(const UClass* InClass, TArray<const UBlueprintGeneratedClass*>& OutBPGClasses)
{
	// The result runs from the class itself up to its furthest base, without the native classes.
	for (; InClass; InClass = InClass->GetSuperClass())
	{
		if (const UBlueprintGeneratedClass* const Class = Cast<UBlueprintGeneratedClass>(InClass))
		{
			OutBPGClasses.Add(Class);
		}
	}
	return true;
}

void UBlueprintGeneratedClass::PostConstructionNodesAdded()
{
	if (!GetConstructionNodes().IsEmpty())
	{
		SimpleConstructionScript = NewObject<USimpleConstructionScript>(this, TEXT("SimpleConstructionScript"));
		SimpleConstructionScript->CreateNodes(*this);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(BlueprintGeneratedClass)
