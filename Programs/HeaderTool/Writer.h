#pragma once

#include "Types.h"

/** Writes the generated files of one header. */
class FHeaderWriter
{
public:
	FHeaderWriter(const FHeader& InHeader, const FTypeTable& InTypes, std::string InModule);

	/** X.generated.h: what GENERATED_BODY expands to. */
	std::string GeneratedHeader() const;
	/** X.gen.cpp: the tables, and the bodies of generated functions. The types must have been linked. */
	std::string GeneratedSource() const;
	/** Definitions that must not follow a use in the same unit, so they stand in a shared one. */
	std::string SharedSource() const;

private:
	const FHeader& Header;
	const FTypeTable& Types;
	const std::string Module;
};
