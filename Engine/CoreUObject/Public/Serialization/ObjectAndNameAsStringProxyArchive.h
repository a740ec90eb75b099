#pragma once

#include "Serialization/NameAsStringProxyArchive.h"

/** Stores names as their text and objects as their path, so that the data lasts. */
struct COREUOBJECT_API FObjectAndNameAsStringProxyArchive : public FNameAsStringProxyArchive
{
	/** With bInLoadIfFindFails objects that are not in memory are loaded while reading. */
	FObjectAndNameAsStringProxyArchive(FArchive& InInnerArchive, bool bInLoadIfFindFails)
		: FNameAsStringProxyArchive(InInnerArchive)
		, bLoadIfFindFails(bInLoadIfFindFails)
	{}

	bool bLoadIfFindFails;
	bool bResolveRedirectors = false;

	using FNameAsStringProxyArchive::operator<<;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FLazyObjectPtr& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
};
