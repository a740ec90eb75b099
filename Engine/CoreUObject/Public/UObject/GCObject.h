#pragma once

#include "Containers/UnrealString.h"
#include "UObject/UObjectGlobals.h"

/** The base of classes that are not UObjects but must keep objects from being garbage collected. */
class COREUOBJECT_API FGCObject
{
public:
	FGCObject();
	FGCObject(const FGCObject&);
	virtual ~FGCObject();
	FGCObject& operator=(const FGCObject&) { return *this; }

	virtual void AddReferencedObjects(FReferenceCollector& Collector) = 0;
	/** Returns a name for diagnostics that show what keeps an object alive. */
	virtual FString GetReferencerName() const = 0;

private:
	int32 Index; // The position in the list of all FGCObjects.
	friend class FGCObjectList;
};
